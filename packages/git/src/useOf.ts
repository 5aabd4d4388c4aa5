import { COMMANDS, ONLY_SHOWS, PLAIN_IN_FRONT, type Row } from './commands.ts'
import { type GitLine, isVersion, valuesOf, withoutLfs } from './gitLine.ts'
import { type Given, readOptions } from './options.ts'

/** What one line does, as far as its options are known. */
export interface Use extends Omit<Row, 'options' | 'when'> {
  readonly given: Given
  /** Else it may do anything besides. */
  readonly isClear: boolean
}

type IsFile = (word: string) => boolean

/**
 * All rules read the table of commands with this. Nothing for a command that isn't there, which may do anything. `isFile`
 * tells whether a word is the name of a file that is there, where that makes a difference.
 */
export function useOf(line: GitLine, isFile: IsFile = () => false): Use | undefined {
  const { command, rest } = line
  const rows = Object.hasOwn(COMMANDS, command) ? (COMMANDS[command] ?? []) : []
  const at = rest.findIndex(arg => !arg.startsWith('-'))
  const part = rest[at] ?? ''
  const isValue = rows.some(({ options }) => /^(?:value|file)$/.test(options.get(rest[at - 1] ?? '') ?? ''))
  const ofPart = Object.hasOwn(COMMANDS, `${command} ${part}`) && !isValue
  if (ofPart) return useAmong(COMMANDS[`${command} ${part}`] ?? [], rest.toSpliced(at, 1), isFile)
  if (command === 'lfs' && WITH_SERVER.has(part)) return useOf(withoutLfs(line), isFile)
  return useAmong(rows, rest, isFile)
}

/** Git LFS does with the large files what git does with all others. */
const WITH_SERVER = new Set(['clone', 'fetch', 'pull', 'push'])

function useAmong(rows: readonly Row[], args: readonly string[], isFile: IsFile): Use | undefined {
  const uses = rows.map(({ options, when, ...row }) => {
    const { endsAtWord, runs } = row
    const given = readOptions(args, options, { endsAtWord, isStrict: runs === 'nothing' })
    return { ...row, given, fits: when(given, isFile) }
  })
  const fitting = uses.filter(({ fits }) => fits)
  // Of an unknown option, the one that knows most of the others says best what else the command does.
  const [best] = (fitting.length > 0 ? fitting : uses).toSorted(
    (a, b) => a.given.unknown.length - b.given.unknown.length,
  )
  return best && { ...best, isClear: best.fits && best.given.unknown.length === 0 }
}

/**
 * Whether a command only looks, so that git can do without the repository's own settings and programs. Whatever isn't
 * known to only look may do more. Its paths have to be judged where it works.
 */
export function isLook(line: GitLine): boolean {
  const use = useOf(line)
  return isVersion(line) || (use?.runs === 'nothing' && use.isClear && isPlain(line))
}

/** Whether what stands in front of a command only says where it works and how git shows things. */
export function isPlain(line: GitLine): boolean {
  const { unknown } = readOptions(line.options, PLAIN_IN_FRONT, { isStrict: true })
  return unknown.length === 0 && valuesOf(line, '-c').every(setting => ONLY_SHOWS.test(setting))
}

/** Whether a command is known to leave the project's files as they are, apart from what the repository has it run. */
export function keepsFiles(line: GitLine): boolean {
  const use = useOf(line)
  return use?.isClear === true && use.runs !== 'words' && use.changes !== 'files'
}

/** Whether a command is known to talk to nobody, except to ask a server for versions that are missing here. */
export function staysHere(line: GitLine): boolean {
  return isVersion(line) || useOf(line)?.talks === 'nobody'
}

/** Whether a command could bring something to others. Of one that nobody here knows, nobody can tell. */
export function mayReachOthers(line: GitLine): boolean {
  return line.command !== '' && (useOf(line)?.talks ?? 'sends') === 'sends'
}

/** The places that a command names, of which git shows or changes what is there. */
export function placesIn({ words, given }: Use): readonly string[] {
  if (words === 'names' || words === 'server') return []
  const isPattern = words === 'searched' && !given.options.has('-e')
  return [...given.words.slice(isPattern ? 1 : 0), ...given.paths]
}
