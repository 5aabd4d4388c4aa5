/** Which options a command has, and what stands behind each. */
export type Options = ReadonlyMap<string, Behind>

/** A value always, one only within the same word, or a file that git reads. */
type Behind = 'nothing' | 'value' | 'maybe' | 'file'

const MARKS: Readonly<Record<string, Behind>> = { '=': 'value', '?': 'maybe', '<': 'file' }

/**
 * Options by their names: "-q --depth= --color? --file<" are one alone, one with a value, one that may have a value in the
 * same word, and one with a file that git reads. "-#" stands for a number such as "-5".
 */
export function optionsNamed(names: string): Options {
  const all = names.trim().split(/\s+/).filter(Boolean)
  return new Map(
    all.map(name => {
      const behind = MARKS[name.slice(-1)]
      return behind ? [name.slice(0, -1), behind] : [name, 'nothing']
    }),
  )
}

/** What stands behind a command, as git reads it. */
export interface Given {
  readonly options: ReadonlySet<string>
  readonly values: readonly (readonly [name: string, value: string])[]
  /** Those of the values that are files. */
  readonly files: readonly string[]
  readonly words: readonly string[]
  /** The words behind "--", which are the project's files. */
  readonly paths: readonly string[]
  /** Options that the command isn't known to have, each with the word behind it, which may be its value. */
  readonly unknown: readonly (readonly string[])[]
}

interface Reading {
  /** What follows the first word is no option, whatever it looks like. */
  readonly endsAtWord?: boolean | undefined
  /** A value that looks like an option counts as one: whoever is wrong about an option must not miss another. */
  readonly isStrict?: boolean | undefined
}

export function readOptions(
  args: readonly string[],
  known: Options,
  { endsAtWord = false, isStrict = false }: Reading = {},
): Given {
  const options = new Set<string>()
  const values: (readonly [string, string])[] = []
  const files: string[] = []
  const words: string[] = []
  const paths: string[] = []
  const unknown: string[][] = []
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? ''
    if (arg === '--') {
      paths.push(...args.slice(at + 1))
      break
    }
    if (!isOption(arg)) {
      words.push(arg)
      if (!endsAtWord) continue
      words.push(...args.slice(at + 1))
      break
    }
    const parts = partsOf(arg, known)
    if (!parts) {
      unknown.push(args.slice(at, arg.includes('=') ? at + 1 : at + 2))
      continue
    }
    for (const { name, behind, value } of parts) {
      options.add(name)
      if (behind === 'nothing' || (behind === 'maybe' && value === undefined)) continue
      const next = value ?? args[++at] ?? ''
      if (isStrict && value === undefined && isOption(next)) unknown.push([arg, next])
      values.push([name, next])
      if (behind === 'file') files.push(next)
    }
  }
  return { options, values, files, words, paths, unknown }
}

function isOption(arg: string): boolean {
  return arg.startsWith('-') && arg !== '-'
}

interface Part {
  readonly name: string
  readonly behind: Behind
  /** Where it is a part of the same word. */
  readonly value?: string
}

/** The options in one word, or nothing when one of them isn't known. Letters can stand together, as in "-qf". */
function partsOf(arg: string, known: Options): readonly Part[] | undefined {
  if (/^-\d+$/.test(arg)) return known.has('-#') ? [{ name: '-#', behind: 'nothing' }] : undefined
  if (arg.startsWith('--')) {
    const end = arg.indexOf('=')
    const name = end < 0 ? arg : arg.slice(0, end)
    const behind = known.get(name) ?? (isNegated(name, known) ? 'nothing' : undefined)
    if (!behind || (behind === 'nothing' && end >= 0)) return undefined
    return [{ name, behind, ...(end >= 0 && { value: arg.slice(end + 1) }) }]
  }
  const parts: Part[] = []
  for (let at = 1; at < arg.length; at++) {
    const name = `-${arg[at]}`
    const behind = known.get(name)
    if (!behind) return undefined
    const value = arg.slice(at + 1)
    if (behind !== 'nothing') return [...parts, { name, behind, ...(value && { value }) }]
    parts.push({ name, behind })
  }
  return parts
}

/** Git has a "--no-" for nearly each of its options. */
function isNegated(name: string, known: Options): boolean {
  return name.startsWith('--no-') && !name.startsWith('--no-no-') && known.has(`--${name.slice(5)}`)
}
