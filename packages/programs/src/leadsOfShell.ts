import { homedir } from 'node:os'
// A shell writes paths the same way on every system.
import { basename, dirname, isAbsolute } from 'node:path/posix'
import { isWindows, systemPath } from '@velmora/ground'
import {
  type Assignment,
  type Command,
  type CommandExpansionPart,
  forEachChild,
  parse,
  type SyntaxNode,
  type Word,
  type WordPart,
} from 'unbash'
import { isPlainText } from './isPlainText.ts'
import { type Lead, UNCLEAR } from './Lead.ts'
import { leadsOfCommand } from './leadsOfCommand.ts'
import { STAGED } from './leadsOfScript.ts'

interface Script {
  /** Its own path, as "$0" gives it. */
  readonly self: string
  /** Where it works. */
  readonly cwd: string
  /** As of a lead. */
  readonly isGivenFiles?: true | undefined
}

/** What a shell script runs. */
export function leadsOfShell(text: string, script: Script): readonly Lead[] {
  const reader = new ScriptReader(script)
  reader.visit(parse(text))
  return [...reader.leads, ...reader.leadsOfTexts()]
}

class ScriptReader {
  readonly leads: Lead[] = []
  readonly #script: Script
  readonly #variables = new Map<string, string | undefined>()
  readonly #functions = new Set<string>()
  readonly #folders: Set<string>
  readonly #words = new Set<string>()
  /** It runs something that could take what it reads for commands, as "make -f list.txt" does. */
  #followsTexts = false

  constructor(script: Script) {
    this.#script = script
    this.#folders = new Set([script.cwd])
  }

  visit(node: SyntaxNode): void {
    if ('errors' in node && node.errors?.length) this.leads.push(UNCLEAR)
    if (node.type === 'Function') this.#functions.add(node.name.value)
    if (node.type === 'Assignment') this.#assign(node)
    if (node.type === 'Word') this.#words.add(this.#valueOf(node) ?? '')
    forEachChild(node, child => this.visit(child))
    if (node.type === 'Command') this.#run(node)
  }

  /** Each text that the script names, wherever: it may reach a program as a file, or through others. */
  leadsOfTexts(): readonly Lead[] {
    if (!this.#followsTexts) return []
    // It may be a part of an option.
    const names = [...this.#words].map(word => word.replace(/^-(?:[^=]*=|.)/, ''))
    const places = names.flatMap(name => [...this.#folders].map(folder => systemPath().resolve(folder, name)))
    return places.filter(isPlainText).map(path => ({ path, kind: 'whole' }))
  }

  #assign({ name, value }: Assignment): void {
    // Programs are then found in other folders.
    if (name === 'PATH') this.leads.push({ path: this.#script.cwd, kind: 'installed', ignoresTexts: true })
    const given = value.type === 'Word' ? this.#valueOf(value) : undefined
    const isOther = this.#variables.has(name) && this.#variables.get(name) !== given
    this.#variables.set(name, isOther ? undefined : given)
  }

  #run({ name, args }: Command): void {
    if (!name) return
    const given = [name, ...args.filter(arg => arg.type === 'Word')].map(word => this.#valueOf(word))
    const words = withoutWrappers(given)
    if (words?.[0] === 'cd') this.#enter(words[1])
    if (words) this.leads.push(...[...this.#folders].flatMap(folder => this.#leadsOf(words, folder)))
    else this.leads.push(UNCLEAR)
  }

  /** From here on the script may work in any folder that it has been to. */
  #enter(place: string | undefined): void {
    // Each one could double them.
    if (place === undefined || this.#folders.size > MAX_FOLDERS) this.leads.push(UNCLEAR)
    else for (const folder of [...this.#folders]) this.#folders.add(systemPath().resolve(folder, place))
  }

  /** An argument that only the run itself can tell is nothing here. */
  #leadsOf([program, ...args]: readonly (string | undefined)[], cwd: string): readonly Lead[] {
    const { self } = this.#script
    const { resolve } = systemPath()
    // A text with blanks may have been taken apart.
    if (program === undefined || /\s/.test(program) || NOT_READ.has(program)) return [UNCLEAR]
    if (HARMLESS.has(program) || this.#functions.has(program)) return []
    const [first, text] = args
    if (program === 'git') return first?.startsWith('-') === false ? [] : [UNCLEAR]
    if (program === 'sed' && onlyReplaces(args)) return []
    if (program === 'trap') return textIn(cwd, first)
    if (program === '.' || program === 'source')
      return first === undefined ? [UNCLEAR] : [{ path: resolve(cwd, first), kind: 'shell', top: cwd, self }]
    if (SHELLS.test(program)) {
      if (first === '-c') return textIn(cwd, text)
      const script = args.find(arg => !/^-[eux]+$/.test(arg ?? ''))
      const isFile = script !== undefined && !script.startsWith('-')
      return isFile ? [{ path: resolve(cwd, script), kind: 'shell', top: cwd }] : [UNCLEAR]
    }
    const language = /^(?:node|(python)[\d.]*)$/.exec(program)
    if (language) {
      const known = args.map(arg => arg ?? UNKNOWN)
      return leadsOfCommand(language[1] ? 'python' : 'javascript', known, cwd)
    }
    const { isGivenFiles } = this.#script
    if (isGivenFiles && READS_TEXTS.has(basename(program)) && isAbsolute(program))
      return [{ path: program, kind: 'whole' }]
    if (/[\\/]/.test(program)) return [{ path: resolve(cwd, program), kind: 'program', top: cwd }]
    // What is installed reads settings of its own, and what it is given.
    const named = args.filter(arg => arg !== undefined && arg !== '' && !arg.startsWith('-'))
    const meant = named.find(arg => !/^(?:dlx|exec|run|run-script)$/.test(arg ?? ''))
    const script = RUNS_SCRIPTS.test(program) && meant
    const tool = script || program === 'npx' ? (meant ?? '').replace(/(?<=.)@.*/, '') : program
    if (isGivenFiles && !READS_TEXTS.has(tool)) return [UNCLEAR]
    const ignoresTexts = READS_TEXTS.has(tool)
    this.#followsTexts ||= !ignoresTexts
    return [
      { path: cwd, kind: 'installed', ...(ignoresTexts && { ignoresTexts }) },
      ...(script || tool === STAGED
        ? [{ path: resolve(cwd, 'package.json'), kind: 'scripts', self: script || STAGED } as const]
        : []),
      ...[...(MANIFESTS[program] ?? []), ...named]
        .map(each => resolve(cwd, each ?? ''))
        .filter(path => !isPlainText(path))
        .map(path => ({ path, kind: 'whole' }) as const),
    ]
  }

  /** What a word stands for, if the script tells. */
  #valueOf({ value, parts }: Word): string | undefined {
    const text = parts ? this.#joined(parts) : value
    return text?.replace(/^~(?=\/|$)/, homedir())
  }

  #joined(parts: readonly WordPart[]): string | undefined {
    const values = parts.map(part => this.#partOf(part))
    const length = values.reduce((sum, value) => sum + (value?.length ?? 0), 0)
    return values.includes(undefined) || length > MAX_VALUE ? undefined : values.join('')
  }

  #partOf(part: WordPart): string | undefined {
    switch (part.type) {
      case 'Literal':
      case 'SingleQuoted':
        return part.value
      case 'DoubleQuoted':
        return this.#joined(part.parts)
      case 'SimpleExpansion':
        return this.#variable(part.text.slice(1))
      case 'ParameterExpansion': {
        const { parameter, operation, prefix, index } = part
        const value = prefix || index ? undefined : this.#variable(parameter)
        if (!operation) return value
        if (operation.type === 'Default' && operation.operator.endsWith('-'))
          return value || this.#valueOf(operation.operand)
        const isFolder = operation.type === 'Remove' && /%%?/.test(operation.operator)
        return isFolder && operation.operand.text === '/*' && value ? dirname(value) : undefined
      }
      case 'CommandExpansion':
        return this.#outputOf(part)
      default:
        return undefined
    }
  }

  #variable(name: string): string | undefined {
    if (name === '0') return inShell(this.#script.self)
    if (name === 'PWD') return inShell(this.#script.cwd)
    if (name === 'HOME') return inShell(homedir())
    return this.#variables.has(name) ? this.#variables.get(name) : process.env[name]
  }

  /** What a command inside a word prints, where scripts ask for a folder with it. */
  #outputOf({ script }: CommandExpansionPart): string | undefined {
    const [statement, ...more] = script?.commands ?? []
    const command = statement?.command
    if (more.length > 0 || command?.type !== 'Command' || !command.name) return undefined
    const words = [command.name, ...command.args.filter(arg => arg.type === 'Word')]
    const [program, ...args] = words.map(word => this.#valueOf(word)).filter(word => word !== '--')
    const [first] = args
    if (program === 'dirname' && first) return dirname(first)
    if (program === 'basename' && first) return basename(first)
    const isTop = program === 'pwd' || (program === 'git' && args.join(' ') === 'rev-parse --show-toplevel')
    return isTop ? inShell(this.#script.cwd) : undefined
  }
}

/** A path as a shell has it, also on Windows. */
function inShell(path: string): string {
  return isWindows() ? path.replaceAll('\\', '/') : path
}

const MAX_FOLDERS = 10
/** Longer than any path. Variables that hold each other could grow without end. */
const MAX_VALUE = 4_096

/** Stands where only the run itself can tell an argument. No file has such a name. */
const UNKNOWN = '\0'

function textIn(cwd: string, text: string | undefined): readonly Lead[] {
  return text === undefined ? [UNCLEAR] : [{ path: cwd, kind: 'shell', text, top: cwd }]
}

/** The command that others run, such as "env" and "xargs"; nothing where their options don't show where it begins. */
function withoutWrappers(
  words: readonly (string | undefined)[],
): readonly (string | undefined)[] | undefined {
  const [wrapper, ...given] = words
  if (wrapper === undefined || !WRAPPERS.has(wrapper)) return words
  if (given.length === 0) return ['true']
  // What it reads stands behind the others, and may be the program.
  const rest = wrapper === 'xargs' ? [...given, undefined] : given
  // It only asks whether there is such a program.
  if (wrapper === 'command' && /^-[vV]$/.test(rest[0] ?? '')) return ['true']
  const start = rest.findIndex(word => !/^(?:\w+=.*|-[0rt]+|--null|--no-run-if-empty)$/s.test(word ?? ''))
  return start < 0 || rest[start]?.startsWith('-') ? undefined : withoutWrappers(rest.slice(start))
}

const WRAPPERS = new Set(['command', 'env', 'exec', 'nice', 'nohup', 'time', 'xargs'])
/** They run texts, or files that lead on in ways that nobody here reads. */
const NOT_READ = new Set(['alias', 'bun', 'deno', 'eval', 'perl', 'php', 'ruby'])
const SHELLS = /^(?:\/(?:usr\/)?bin\/)?(?:ba|da|k|z)?sh$/

/** These run nothing of the user's. */
const HARMLESS = new Set(
  `: [ basename break cat cd chmod cmp continue cp cut date diff dirname echo exit export false grep egrep fgrep head
  local ls mkdir mktemp mv printf pwd read readonly return rm set shift sleep sort tail tee test touch tr true umask
  uniq unset wait wc which`.split(/\s+/),
)

/** Whether "sed" does nothing but replace words and leave out lines. Some of its commands run what they read. */
function onlyReplaces(args: readonly (string | undefined)[]): boolean {
  const at = args.findIndex(arg => !/^-[Einrsuz]*e?$/.test(arg ?? ''))
  return REPLACES.test(args[at] ?? '') && args.slice(at + 1).every(arg => arg?.startsWith('-') === false)
}

const REPLACES =
  /^(?:(?:s([/|,#@])(?:(?!\1)[^\\\n])*\1(?:(?!\1)[^\\\n])*\1[gI\d]*|\/[^/\\\n]*\/d)(?:; *|$))+$/

const RUNS_SCRIPTS = /^(?:npm|pnpm|yarn)$/

/** These run nothing that a text says. */
const READS_TEXTS = new Set(
  `biome clang-format codespell commitlint cspell eslint git-crypt gofmt jq lint-staged markdownlint markdownlint-cli2
  nbstripout prettier remark stylelint textlint tsc typos vale`.split(/\s+/),
)

/** Where an installed program finds what it is to run. */
const MANIFESTS: Readonly<Record<string, readonly string[]>> = {
  make: ['Makefile', 'makefile', 'GNUmakefile'],
  npm: ['package.json'],
  npx: ['package.json'],
  pnpm: ['package.json'],
  yarn: ['package.json'],
  'pre-commit': ['.pre-commit-config.yaml'],
}
