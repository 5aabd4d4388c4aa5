import type { Brought } from './brought.ts'
import type { GitLine } from './gitLine.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import type { GitSetting } from './settings.ts'
import type { SettingInUse } from './settingsOf.ts'
import { talkIn } from './talk.ts'

/** What the command itself adds that isn't known to be harmless. */
export function addedBy(line: GitLine, settings: readonly SettingInUse[]): readonly Brought[] {
  const { options, command, rest } = line
  const talk = talkIn(line)
  const remotes = remotesIn(settings)
  const given = [
    ...(command === 'config' ? settingIn(rest) : []),
    ...settings.filter(({ from }) => from === 'command'),
    ...(talk?.settings ?? []),
  ]
    .filter(setting => !isHarmless(setting, remotes))
    // The hooks of a new repository aren't here yet, so nobody can have read them.
    .map(({ name, value }) => ({ text: `${name}=${value}`, isInTree: name === 'core.hookspath' }))
  const unknown = options.filter((arg, index) =>
    arg.startsWith('-') ? !KNOWN_OPTION.test(arg) : index === 0,
  )
  // Such as "ext::", behind which a program stands.
  const helpers = rest.filter(arg => /^[\w+.-]+::/.test(arg))
  const others = [...unknown, ...(talk?.unknown ?? []), ...helpers].map(text => ({ text }))
  // The next command may say something else.
  return [...given, ...others].map(each => {
    return { ...each, text: `${each.text} (in the command)`, isUnclear: true }
  })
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

function isHarmless({ name, value }: GitSetting, remotes: ReadonlySet<string>): boolean {
  const harmless = harmlessValue(name)
  return harmless === 'remote'
    ? isKnownRemote(value, remotes)
    : harmless instanceof RegExp && harmless.test(value)
}

const KNOWN_OPTION =
  /^(?:-[CcPpvh]|--(?:bare|git-dir|work-tree|no-pager|paginate|version|help|no-optional-locks|no-replace-objects|literal-pathspecs|glob-pathspecs|noglob-pathspecs|icase-pathspecs)(?:=.*)?)$/s
