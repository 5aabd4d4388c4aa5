import { type GitLine, withoutLfs } from './gitLine.ts'
import { type GitSetting, settingGiven } from './settings.ts'

/** What a command says that talks to another repository. */
export interface Talk {
  /** The remote or address first, if it names one. */
  readonly words: readonly string[]
  /** What it sets for a new repository. */
  readonly settings: readonly GitSetting[]
  /** Folders whose hooks and settings a new repository gets. */
  readonly templates: readonly string[]
  /** Options that aren't known to run no program of their own, with what may be their value. */
  readonly unknown: readonly string[]
}

/** Those that only say how to do it, and those with a value, which can stand behind them as a word of its own. */
interface Options {
  readonly flags: ReadonlySet<string>
  readonly values: ReadonlySet<string>
}

const options = (flags: string, values: string): Options => ({
  flags: new Set(flags.split(/\s+/)),
  values: new Set(values.split(/\s+/)),
})

const ALL = '-4 --ipv4 -6 --ipv6 -q --quiet -v --verbose --progress --no-progress --tags --no-tags'
const FETCH = `${ALL} -a --append --atomic --all --multiple --dry-run --porcelain -f --force -k --keep -p --prune -P
  --prune-tags -n -t -u --set-upstream --update-head-ok --unshallow --update-shallow --refetch --recurse-submodules
  --no-recurse-submodules --auto-maintenance --no-auto-maintenance --auto-gc --no-auto-gc --write-fetch-head
  --no-write-fetch-head --write-commit-graph --no-write-commit-graph --show-forced-updates --no-show-forced-updates`
const FETCH_VALUES =
  '--depth --deepen --shallow-since --shallow-exclude -j --jobs --refmap --negotiation-tip -o --server-option --filter'

const TALKS: ReadonlyMap<string, Options> = new Map([
  [
    'clone',
    options(
      `${ALL} -l --local --no-local --no-hardlinks -s --shared --dissociate -n --no-checkout --bare --mirror
      --single-branch --no-single-branch --recurse-submodules --recursive --shallow-submodules --no-shallow-submodules
      --remote-submodules --no-remote-submodules --reject-shallow --sparse --also-filter-submodules`,
      `-b --branch -o --origin -j --jobs --depth --shallow-since --shallow-exclude --filter --server-option --revision
      --ref-format -c --config --template`,
    ),
  ],
  ['fetch', options(FETCH, FETCH_VALUES)],
  [
    'pull',
    options(
      `${FETCH} -r --rebase --no-rebase --ff --no-ff --ff-only --commit --no-commit -e --edit --no-edit --squash
      --no-squash --log --no-log --signoff --no-signoff --stat --no-stat --autostash --no-autostash
      --allow-unrelated-histories --verify --no-verify --verify-signatures`,
      `${FETCH_VALUES} -X --strategy-option`,
    ),
  ],
  [
    'push',
    options(
      `${ALL} --all --branches --mirror -d --delete -n --dry-run --porcelain -f --force --force-with-lease
      --no-force-with-lease --force-if-includes --no-force-if-includes -u --set-upstream --thin --no-thin --prune
      --verify --no-verify --follow-tags --no-follow-tags --signed --no-signed --atomic --no-atomic
      --recurse-submodules --no-recurse-submodules`,
      '-o --push-option --repo',
    ),
  ],
  [
    'ls-remote',
    options(
      `${ALL} -h --heads --branches -t --refs --exit-code --get-url --symref`,
      '-o --server-option --sort',
    ),
  ],
])

/** Reads such a command as git does, or gives nothing for another one. */
export function talkIn(line: GitLine): Talk | undefined {
  const { command, rest } = withoutLfs(line)
  const known = TALKS.get(command)
  if (!known) return undefined
  const words: string[] = []
  const unknown: string[] = []
  const values: (readonly [string, string])[] = []
  for (let at = 0; at < rest.length; at++) {
    const arg = rest[at] ?? ''
    const [name, attached] = partsOf(arg)
    if (arg === '--') {
      words.push(...rest.slice(at + 1))
      break
    }
    if (!arg.startsWith('-') || arg === '-') words.push(arg)
    else if (known.values.has(name)) values.push([name, attached ?? rest[++at] ?? ''])
    else if (!isFlag(arg, name, known))
      unknown.push(rest.slice(at, arg.includes('=') ? at + 1 : at + 2).join(' '))
  }
  const given = (...names: readonly string[]) =>
    values.filter(([name]) => names.includes(name)).map(([, value]) => value)
  return {
    // A remote that stands by itself counts first.
    words: [...words, ...given('--repo').slice(-1)],
    settings: given('-c', '--config').map(settingGiven),
    templates: given('--template'),
    unknown,
  }
}

/** An option's name and its value, where that is a part of the same word. */
function partsOf(arg: string): readonly [string, string?] {
  if (!arg.startsWith('--')) return arg.length > 2 ? [arg.slice(0, 2), arg.slice(2)] : [arg]
  const end = arg.indexOf('=')
  return end < 0 ? [arg] : [arg.slice(0, end), arg.slice(end + 1)]
}

/** Letters can stand together, as in "-qf". */
function isFlag(arg: string, name: string, { flags }: Options): boolean {
  return arg.startsWith('--') ? flags.has(name) : [...arg.slice(1)].every(letter => flags.has(`-${letter}`))
}
