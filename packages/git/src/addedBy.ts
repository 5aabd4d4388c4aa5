import type { Brought } from './brought.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import type { GitSetting } from './settings.ts'

/** What the command itself adds that isn't known to be harmless. */
export function addedBy(line: GitLine, settings: readonly GitSetting[]): readonly Brought[] {
  const { options, command, rest } = line
  const ofClone = command === 'clone' ? { options: rest } : { options: [] }
  const given = [
    ...(command === 'config' ? settingIn(rest) : []),
    ...valuesOf(line, '-c'),
    ...valuesOf(ofClone, '-c'),
    ...valuesOf(ofClone, '--config'),
  ].filter(setting => !isHarmlessAs(setting, remotesIn(settings)))
  const unknown = options.filter((arg, index) =>
    arg.startsWith('-') ? !KNOWN_OPTION.test(arg) : index === 0,
  )
  // Such as "ext::", behind which a program stands.
  const helpers = rest.filter(arg => /^[\w+.-]+::/.test(arg))
  return [...given, ...unknown, ...helpers].map(text => ({ text: `${text} (in the command)` }))
}

/** What "git config" is to set. For the user's own settings nobody would ask again. */
function settingIn(rest: readonly string[]): readonly string[] {
  const [first = '', ...others] = rest.filter(arg => !arg.startsWith('-'))
  if (/^(?:get|list)$/.test(first) || rest.some(arg => /^(?:-l|--list|--get.*)$/.test(arg))) return []
  const [name, ...values] = first === 'set' ? others : [first, ...others]
  return values.length > 0 ? [`${name}=${values.join(' ')}`] : []
}

function isHarmlessAs(given: string, remotes: ReadonlySet<string>): boolean {
  const [name = '', ...parts] = given.split('=')
  const value = parts.length > 0 ? parts.join('=') : 'true'
  const harmless = harmlessValue(name)
  return harmless === 'remote'
    ? isKnownRemote(value, remotes)
    : harmless instanceof RegExp && harmless.test(value)
}

const KNOWN_OPTION =
  /^(?:-[CcPpvh]|--(?:bare|git-dir|work-tree|no-pager|paginate|version|help|no-optional-locks|no-replace-objects|literal-pathspecs|glob-pathspecs|noglob-pathspecs|icase-pathspecs)(?:=.*)?)$/s
