import type { Brought } from './brought.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import type { GitSetting } from './settings.ts'

/** What the command itself adds that isn't known to be harmless. */
export function addedBy(line: GitLine, settings: readonly GitSetting[]): readonly Brought[] {
  const { options, command, rest } = line
  const ofClone = command === 'clone' ? { options: rest } : { options: [] }
  const remotes = remotesIn(settings)
  const given = [
    ...(command === 'config' ? settingIn(rest) : []),
    ...settingsInFront(line),
    ...[...valuesOf(ofClone, '-c'), ...valuesOf(ofClone, '--config')].map(settingOf),
  ]
    .filter(setting => !isHarmless(setting, remotes))
    .map(({ name, value }) => `${name}=${value}`)
  const unknown = options.filter((arg, index) =>
    arg.startsWith('-') ? !KNOWN_OPTION.test(arg) : index === 0,
  )
  // Such as "ext::", behind which a program stands.
  const helpers = rest.filter(arg => /^[\w+.-]+::/.test(arg))
  return [...given, ...unknown, ...helpers].map(text => ({ text: `${text} (in the command)` }))
}

/** What the command sets for itself alone. */
export function settingsInFront(line: GitLine): readonly GitSetting[] {
  return valuesOf(line, '-c').map(settingOf)
}

/** What "git config" is to set. For the user's own settings nobody would ask again, so an unknown option counts as well. */
function settingIn([first = '', ...others]: readonly string[]): readonly GitSetting[] {
  if (READS.test(first)) return []
  if (/^(?:-f|--file)$/.test(first)) return settingIn(others.slice(1))
  if (first === 'set' || SAYS_HOW.test(first)) return settingIn(others)
  // Behind the name git takes everything for a value, also what looks like an option.
  return others.length > 0 ? [{ name: first, value: others.join(' ') }] : []
}

const READS = /^(?:get|list|-l|--list|--get(?:-all|-regexp|-urlmatch|-color|-colorbool)?)$/
const SAYS_HOW =
  /^(?:-z|--(?:global|system|local|worktree|add|replace-all|unset|unset-all|remove-section|edit|null|name-only|includes|show-origin|show-scope|bool|int|bool-or-int|path|type=.*|file=.*))$/s

function settingOf(given: string): GitSetting {
  const [spelt = '', ...parts] = given.split('=')
  const name = spelt.replace(/^[^.]*|[^.]*$/g, part => part.toLowerCase())
  return { name, value: parts.length > 0 ? parts.join('=') : 'true' }
}

function isHarmless({ name, value }: GitSetting, remotes: ReadonlySet<string>): boolean {
  const harmless = harmlessValue(name)
  return harmless === 'remote'
    ? isKnownRemote(value, remotes)
    : harmless instanceof RegExp && harmless.test(value)
}

const KNOWN_OPTION =
  /^(?:-[CcPpvh]|--(?:bare|git-dir|work-tree|no-pager|paginate|version|help|no-optional-locks|no-replace-objects|literal-pathspecs|glob-pathspecs|noglob-pathspecs|icase-pathspecs)(?:=.*)?)$/s
