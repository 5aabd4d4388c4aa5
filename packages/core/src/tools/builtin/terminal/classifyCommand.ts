import {
  folderOf,
  type GitLine,
  gitLine,
  isLook,
  isPlain,
  mayReachOthers,
  placesIn,
  useOf,
} from '@velmora/git'
import { defaultRedactor, systemPath, textIn } from '@velmora/ground'
import { asksAboutItself } from '@velmora/programs'
import type { ActionClass, ActionDraft } from '../../../types/action.ts'
import type { ToolInput } from '../../contract.ts'
import { safeResolve } from '../files/guardPath.ts'
import { gitEffect } from './gitEffect.ts'
import { isFileThere } from './isFileThere.ts'

const MAX_SHOWN_CHARS = 160
/** Nobody would read a longer one in a list. */
const MAX_IN_EACH_RUN_CHARS = 500

/** Every call of one of these changes the system. */
const SYSTEM_TOOLS = new Set(
  `powershell pwsh cmd reg bcdedit diskpart format net netsh sc schtasks takeown icacls wmic vssadmin shutdown
  msiexec regsvr32 rundll32 mshta cscript wscript certutil bitsadmin`.split(/\s+/),
)

const PYTHONS = ['python', 'python3', 'py']

export function classifyTerminal(input: ToolInput): ActionDraft {
  const { program, args, cwd } = commandOf(input)
  const folder = safeResolve(cwd)
  const line = [program, ...args.map(asOnePart)].join(' ').trim()
  const shown = defaultRedactor.beginningOf(onOneLine(line), MAX_SHOWN_CHARS, '…', 'decider')
  const command = classifyCommand(program, args, folder)
  const isAnywhere = needsNoFolder({ program, args })
  const place = isAnywhere ? '' : ` in ${folder}`
  return {
    ...command,
    consequential: command.consequential || !isHarmless(programKey(program), args),
    summary: `Run "${shown}"${place}`,
    targets: [
      { kind: 'command', value: programKey(program) || program },
      ...(isAnywhere ? [] : [{ kind: 'path', value: folder } as const]),
      { kind: 'text', value: line },
    ],
    reversible: canUndo(programKey(program), args),
    ...((isAnywhere || onlyLooks(programKey(program), args)) && { onlyLooks: true }),
    ...(line.length <= MAX_IN_EACH_RUN_CHARS && { inEachRun: [`Run ${line}${place}`] }),
    needsForeground: false,
  }
}

/** Whether a command tells the same wherever it runs, so that nobody has to allow a folder for it. */
export function needsNoFolder({ program, args }: Pick<Command, 'program' | 'args'>): boolean {
  const key = programKey(program)
  return (key === 'git' || key === 'node' || PYTHONS.includes(key)) && asksAboutItself(key, args)
}

/** Such a look runs nothing of the project. Of two files of which one is elsewhere, git would show both. */
function onlyLooks(key: string, args: readonly string[]): boolean {
  const line = gitLine(args)
  const use = useOf(line)
  const { isAbsolute } = systemPath()
  const leadsOut = (arg: string) => isAbsolute(arg) || arg.split(/[\\/]/).includes('..')
  return key === 'git' && isLook(line) && !(use && placesIn(use).some(leadsOut))
}

/** Whether a command is known to run nothing of the user's files, and to change nothing that runs. */
function isHarmless(key: string, args: readonly string[]): boolean {
  return key === 'git' ? gitEffect(gitLine(args)) === 'keeps' : canUndo(key, args)
}

interface CommandClass {
  readonly class: ActionClass
  readonly consequential: boolean
}

/** What running a command amounts to. Flags count wherever they stand. Without a folder any word may name a file. */
export function classifyCommand(program: string, args: readonly string[], cwd?: string): CommandClass {
  const key = programKey(program)
  const sub = (wordsOf(args)[0] ?? '').toLowerCase()
  if (SYSTEM_TOOLS.has(key)) return { class: 'system', consequential: true }
  if (key === 'git') return classifyGit(gitLine(args), cwd)
  if (key === 'npm' && sub === 'publish') return { class: 'publish', consequential: true }
  if (isInstall(key, sub, args)) return { class: 'install', consequential: true }
  return { class: 'execute', consequential: runsInlineCode(key, args) }
}

function classifyGit(line: GitLine, cwd: string | undefined): CommandClass {
  const use = useOf(line, word => cwd === undefined || isFileThere(folderOf(line, cwd), word))
  if (use?.before === 'lost') return { class: 'delete', consequential: true }
  if (use?.talks === 'sends') return { class: 'publish', consequential: true }
  if (mayReachOthers(line)) return { class: 'communicate', consequential: true }
  // A setting in front, such as an alias or a pager, can be any command.
  return { class: 'execute', consequential: !isPlain(line) }
}

/** The lines of a script, whose breaks nobody could read in a summary. */
function onOneLine(line: string): string {
  return line.replace(/\s+/g, gap => (/[\r\n]/.test(gap) ? ' ' : gap))
}

/** An argument so that the user sees where it ends. Nobody could read a script with a backslash before each quote. */
function asOnePart(arg: string): string {
  if (/^[^\s'"]+$/.test(arg)) return arg
  if (!arg.includes("'")) return `'${arg}'`
  const isScript = arg.includes('\n') && !/'''|'$/.test(arg)
  return isScript ? `'''${arg}'''` : `"${arg.replace(/["\\]/g, '\\$&')}"`
}

/** Whether what a command does can surely be taken back. */
function canUndo(key: string, args: readonly string[]): boolean {
  if (key === 'git') {
    const line = gitLine(args)
    const use = useOf(line, () => true)
    return (
      isLook(line) ||
      (isPlain(line) && use?.isClear === true && use.before === 'kept' && use.runs !== 'words')
    )
  }
  return asksAboutItself(key, args)
}

/** Whether the command itself holds what is run. These options have many spellings, such as "-pe" and "-Ic". */
export function runsInlineCode(key: string, args: readonly string[]): boolean {
  if (key === 'node') return args.some(arg => /^-(?:e|pe?|-eval|-print)(?:=|$)|(?:^|=)data:/.test(arg))
  return PYTHONS.includes(key) && args.some(arg => /^-[bBdEiIOPqRsSuvx]*c/.test(arg))
}

/** Whether a command installs packages. */
export function isInstall(key: string, sub: string, args: readonly string[]): boolean {
  if (key === 'npm') return ['install', 'i', 'ci', 'add'].includes(sub)
  if (PYTHONS.includes(key)) {
    // Options with values of their own may stand before and behind "pip".
    const line = args.join(' ')
    const pip = line.search(/(?:^| )-[a-z]*m ?pip /i)
    return pip >= 0 && / install(?: |$)/i.test(line.slice(pip))
  }
  return ['pip', 'pip3', 'winget', 'choco', 'scoop'].includes(key) && sub === 'install'
}

/** The arguments that are neither options nor the values of some. */
function wordsOf(args: readonly string[]): readonly string[] {
  return args.filter((arg, index) => !arg.startsWith('-') && !WITH_VALUE.has(args[index - 1] ?? ''))
}

const WITH_VALUE = new Set(['--prefix', '-C', '-W', '-X'])

/** A program's name as lists hold it: "Git.EXE" is git. */
export function programKey(program: string): string {
  return program.toLowerCase().replace(/\.(?:exe|com)$/, '')
}

export interface Command {
  readonly program: string
  readonly args: readonly string[]
  readonly cwd: string
}

export function commandOf(input: ToolInput): Command {
  return {
    program: textIn(input, 'program'),
    args: Array.isArray(input.args) ? input.args.map(String) : [],
    cwd: textIn(input, 'cwd'),
  }
}
