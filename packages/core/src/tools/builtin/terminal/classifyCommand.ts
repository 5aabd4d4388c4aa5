import { gitLine, isLook, mayReachOthers, withoutLfs } from '@velmora/git'
import { defaultRedactor, systemPath, textIn } from '@velmora/ground'
import type { ActionClass, ActionDraft } from '../../../types/action.ts'
import type { ToolInput } from '../../contract.ts'
import { safeResolve } from '../files/guardPath.ts'
import { canBeUndone } from './canBeUndone.ts'
import { gitEffect } from './gitEffect.ts'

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
  const command = classifyCommand(program, args)
  return {
    ...command,
    consequential: command.consequential || !isHarmless(programKey(program), args),
    summary: `Run "${shown}" in ${folder}`,
    targets: [
      { kind: 'command', value: programKey(program) || program },
      { kind: 'path', value: folder },
      { kind: 'text', value: line },
    ],
    reversible: canUndo(programKey(program), args),
    ...(onlyLooks(programKey(program), args) && { onlyLooks: true }),
    ...(line.length <= MAX_IN_EACH_RUN_CHARS && { inEachRun: [`Run ${line} in ${folder}`] }),
    needsForeground: false,
  }
}

/** Such a look runs nothing of the project. Of two files of which one is elsewhere, git would show both. */
function onlyLooks(key: string, args: readonly string[]): boolean {
  const line = gitLine(args)
  const { isAbsolute } = systemPath()
  const leadsOut = (arg: string) => isAbsolute(arg) || arg.split(/[\\/]/).includes('..')
  return key === 'git' && isLook(line) && !line.rest.some(leadsOut)
}

/** Whether a command is known to run nothing of the user's files, and to change nothing that runs. */
function isHarmless(key: string, args: readonly string[]): boolean {
  return key === 'git' ? gitEffect(gitLine(args)) === 'keeps' : canUndo(key, args)
}

interface CommandClass {
  readonly class: ActionClass
  readonly consequential: boolean
}

/** What running a command amounts to. Flags count wherever they stand. */
export function classifyCommand(program: string, args: readonly string[]): CommandClass {
  const key = programKey(program)
  const sub = (key === 'git' ? withoutLfs(gitLine(args)).command : (wordsOf(args)[0] ?? '')).toLowerCase()
  const has = (...flags: readonly string[]) => flags.some(flag => args.includes(flag))
  const consequential = (actionClass: ActionClass) => ({ class: actionClass, consequential: true })

  if (SYSTEM_TOOLS.has(key)) return consequential('system')
  if (key === 'git') {
    const discards =
      sub === 'clean' ||
      (sub === 'reset' && has('--hard')) ||
      (sub === 'branch' && has('-D')) ||
      (sub === 'push' && has('--force', '-f', '--force-with-lease'))
    if (discards) return consequential('delete')
    if (sub === 'push') return consequential('publish')
    if (mayReachOthers(gitLine(args))) return consequential('communicate')
  }
  if (key === 'npm' && sub === 'publish') return consequential('publish')
  if (isInstall(key, sub, args)) return consequential('install')
  return { class: 'execute', consequential: runsInlineCode(key, args) }
}

/** The lines of a script, whose breaks nobody could read in a summary. */
function onOneLine(line: string): string {
  return line.replace(/\s+/g, gap => (/[\r\n]/.test(gap) ? ' ' : gap))
}

/** An argument so that the user sees where it ends. */
function asOnePart(arg: string): string {
  if (/^[^\s'"]+$/.test(arg)) return arg
  return arg.includes("'") ? `"${arg.replace(/["\\]/g, '\\$&')}"` : `'${arg}'`
}

/** Whether what a command does can surely be taken back. */
function canUndo(key: string, args: readonly string[]): boolean {
  if (key === 'git') return canBeUndone(gitLine(args)) && !runsInlineCode(key, args)
  return args.length === 1 && /^(?:-[vVh]|--version|--help)$/.test(args[0] ?? '')
}

/** Whether the command itself holds what is run. These options have many spellings, such as "-pe" and "-Ic". */
function runsInlineCode(key: string, args: readonly string[]): boolean {
  if (key === 'node') return args.some(arg => /^-(?:e|pe?|-eval|-print)(?:=|$)|(?:^|=)data:/.test(arg))
  if (PYTHONS.includes(key)) return args.some(arg => /^-[bBdEiIOPqRsSuvx]*c/.test(arg))
  if (key !== 'git') return false
  // A setting, such as an alias or a pager, can be any command.
  return gitLine(args).options.some(arg => /^(?:-c|--config-env|--exec-path=)/.test(arg))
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
