import { systemPath } from '@velmora/ground'

/** A git command in its parts, as in "git -C folder push --force". */
export interface GitLine {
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
function isWord(arg: string, index: number, args: readonly string[]): boolean {
  return !arg.startsWith('-') && !WITH_VALUE.has(args[index - 1] ?? '')
}

/** Options in front of a command whose value stands behind them. */
const WITH_VALUE = new Set(
  '-C -c --git-dir --work-tree --namespace --config-env --shallow-file --attr-source'.split(' '),
)

/** What "git lfs push" does with the large files, "git push" does with all others. */
export function withoutLfs(line: GitLine): GitLine {
  const [command = '', ...rest] = line.rest
  return line.command === 'lfs' ? { ...line, command, rest } : line
}

/** The values of an option in front of the command, in either spelling. */
export function valuesOf({ options }: Pick<GitLine, 'options'>, name: string): readonly string[] {
  return options.flatMap((option, index) => {
    if (option === name) return options[index + 1] ?? []
    return name.startsWith('--') && option.startsWith(`${name}=`) ? option.slice(name.length + 1) : []
  })
}

/** Where the command works that is started in this folder. */
export function folderOf(line: GitLine, start: string): string {
  return systemPath().resolve(start, ...valuesOf(line, '-C'))
}

/**
 * Whether a command only looks, so that git can do without the repository's own settings and programs. Whatever isn't
 * known to only look may do more. Its paths have to be judged where it works.
 */
export function isLook(line: GitLine): boolean {
  const { options, command, rest } = line
  if (isVersion(line)) return true
  if (!options.every((option, index) => option === '-C' || options[index - 1] === '-C')) return false
  const allowed = NARROW_LOOKS.get(command)
  if (allowed) return rest.every(arg => allowed.test(arg))
  return LOOKS.has(command) && rest.every(arg => !arg.startsWith('-') || isLookOption(arg))
}

/** Git then only tells which one it is. */
export function isVersion({ options, command }: GitLine): boolean {
  return !command && options.join(' ') === '--version'
}

/** With a name, a branch or a tag would be made or removed. */
const LIST = /^(?:-[alr]|-vv?|--(?:all|list|remotes|show-current|verbose))$/
const NARROW_LOOKS: ReadonlyMap<string, RegExp> = new Map([
  ['branch', LIST],
  ['tag', LIST],
  ['cat-file', /^(?:[^-]|-[pst]$)/],
  ['describe', /^(?:[^-]|--(?:abbrev=\d+|all|always|exact-match|long|match=.*|tags)$)/],
  ['reflog', /^(?:-\d+|HEAD|show)$/],
  ['rev-parse', /^(?:[^-]|--(?:abbrev-ref|is-inside-work-tree|short|show-prefix|show-toplevel|verify)$)/],
  ['shortlog', /^(?:[^-]|-[ens]+$|--(?:all|no-merges|(?:since|until)=.*)$)/],
])

const LOOKS = new Set(['blame', 'diff', 'log', 'ls-files', 'rev-list', 'show', 'status'])

function isLookOption(arg: string): boolean {
  const [name = '', ...value] = arg.split('=')
  // The signatures that "%G" shows are checked by another program.
  if (name === '--format' || name === '--pretty') return !/%[-+ ]?[G(]/.test(value.join('='))
  return LOOK_OPTIONS.has(name) || LOOK_LETTERS.test(arg)
}

const LOOK_LETTERS = /^-(?:\d+|n\d*|[UM]\d*|L.*|u(?:all|no|normal)|[abpsuwz]+)$/

const LOOK_OPTIONS = new Set(
  `-- --abbrev --abbrev-commit --after --all --author --before --branch --branches --cached --cc --check --color
  --committer --count --date --date-order --decorate --deleted --diff-filter --error-unmatch --exclude-standard --exit-code
  --find-renames --first-parent --follow --full-name --graph --grep --histogram --ignore-all-space
  --ignore-blank-lines --ignore-space-change --ignored --line-porcelain --max-count --merges --minimal --modified
  --name-only --name-status --no-color --no-decorate --no-ext-diff --no-merges --no-patch --no-renames --no-textconv
  --numstat --oneline --others --patch --patience --pickaxe-regex --porcelain --quiet --raw --remotes --reverse --root
  --short --shortstat --show-stash --since --skip --stage --staged --stat --summary --tags --topo-order --unified
  --until --untracked-files --word-diff`.split(/\s+/),
)
