import type { Brought } from './brought.ts'
import { HARMLESS_IN_FRONT } from './commands.ts'
import type { GitLine } from './gitLine.ts'
import { harmlessValue, isKnownRemote, remotesIn } from './harmlessSettings.ts'
import { readOptions } from './options.ts'
import type { GitSetting } from './settings.ts'
import type { SettingInUse } from './settingsOf.ts'
import { talkIn } from './talk.ts'
import { staysHere, useOf } from './useOf.ts'

/** What the command itself adds that isn't known to be harmless. */
export function addedBy(line: GitLine, settings: readonly SettingInUse[]): readonly Brought[] {
  const { options, command, rest } = line
  const talk = talkIn(line)
  const remotes = remotesIn(settings)
  const given = [
    ...(command === 'config' ? settingIn(line) : []),
    ...settings.filter(({ from }) => from === 'command'),
    ...(talk?.settings ?? []),
  ]
    .filter(setting => !isHarmless(setting, remotes))
    // The hooks of a new repository aren't here yet, so nobody can have read them.
    .map(({ name, value }) => ({ text: `${name}=${value}`, isInTree: name === 'core.hookspath' }))
  const inFront = readOptions(options, HARMLESS_IN_FRONT)
  // For the user's own settings nobody would ask again, so an unknown option counts there as well.
  const ofConfig = command === 'config' ? (useOf(line)?.given.unknown ?? []) : []
  const unknown = [...inFront.unknown, ...ofConfig].map(parts => parts.join(' '))
  // Such as "ext::", behind which a program stands.
  const helpers = staysHere(line) ? [] : rest.filter(arg => /^[\w+.-]+::/.test(arg))
  const others = [...unknown, ...(talk?.unknown ?? []), ...helpers].map(text => ({ text }))
  // The next command may say something else.
  return [...given, ...others].map(each => {
    return { ...each, text: `${each.text} (in the command)`, isUnclear: true }
  })
}

/** What "git config" is to set. Behind the name git takes everything for a value, also what looks like an option. */
function settingIn(line: GitLine): readonly GitSetting[] {
  const use = useOf(line)
  const [name, ...values] = use?.given.words ?? []
  const sets = use?.changes === 'settings' && name !== undefined && values.length > 0
  return sets ? [{ name, value: values.join(' ') }] : []
}

function isHarmless({ name, value }: GitSetting, remotes: ReadonlySet<string>): boolean {
  const harmless = harmlessValue(name)
  return harmless === 'remote'
    ? isKnownRemote(value, remotes)
    : harmless instanceof RegExp && harmless.test(value)
}
