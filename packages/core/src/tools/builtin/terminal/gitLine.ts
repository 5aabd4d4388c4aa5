/** A git command in its parts, as in "git -C folder push --force". */
interface GitLine {
  /** What stands in front of the command. */
  readonly options: readonly string[]
  readonly command: string
  readonly rest: readonly string[]
}

export function gitLine(args: readonly string[]): GitLine {
  const at = args.findIndex(isWord)
  const end = at < 0 ? args.length : at
  return { options: args.slice(0, end), command: args[end] ?? '', rest: args.slice(end + 1) }
}

/** Whether an argument is neither an option nor an option's value. */
export function isWord(arg: string, index: number, args: readonly string[]): boolean {
  return !arg.startsWith('-') && !WITH_VALUE.has(args[index - 1] ?? '')
}

/** Whether a command only looks, whatever follows it. */
export function isLook({ command, rest }: GitLine): boolean {
  if (LISTS.has(command)) return rest.every(arg => LIST_OPTIONS.has(arg))
  return (!command || LOOKS.has(command)) && !rest.some(arg => DOES_MORE.test(arg))
}

/** Writes what it finds to a file, or opens it in a program that stands behind the option. */
const DOES_MORE = /^(?:--output|--op|-[a-zA-Z]*O)/

/** Whether what a command does can be taken back. */
export function canBeUndone(line: GitLine): boolean {
  return isLook(line) || (ADDS.has(line.command) && !line.rest.some(arg => TAKES_AWAY.test(arg)))
}

/** Git keeps everything that was there before. */
const ADDS = new Set('add cherry-pick commit fetch init merge mv revert'.split(' '))
const TAKES_AWAY = /^(?:-f|--force|--prune|-p)$/

/** Options in front of a command whose value stands behind them. */
const WITH_VALUE = new Set(
  `-C -c --git-dir --work-tree --namespace --config-env --shallow-file --attr-source
  --prefix -X -W`.split(/\s+/),
)

const LOOKS = new Set(
  `blame cat-file count-objects describe diff diff-files diff-index diff-tree for-each-ref grep log ls-files ls-tree
  merge-base name-rev rev-list rev-parse shortlog show show-ref status version whatchanged`.split(/\s+/),
)

/** These look only when they are asked for nothing else. */
const LISTS = new Set(['branch', 'remote', 'tag'])
const LIST_OPTIONS = new Set('-a -l -r -v -vv --all --list --remotes --show-current --verbose'.split(' '))
