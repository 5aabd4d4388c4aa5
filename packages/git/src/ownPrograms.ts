import { digestOf, systemPath } from '@velmora/ground'
import { type Lead, type ProgramVersion, versionOf } from '@velmora/programs'
import { programsIn } from './brought.ts'
import { commandOf, isFilter } from './commandOf.ts'
import { harmlessValue } from './harmlessSettings.ts'
import { pathOf, type SettingInUse } from './settingsOf.ts'

/**
 * What the user has git run or follow in all repositories, as it is now, if there is anything. Nobody is asked about that,
 * but an answer that lasts doesn't hold for what others make of it.
 */
export async function ownPrograms(
  settings: readonly SettingInUse[],
  top: string,
): Promise<ProgramVersion | 'unclear' | undefined> {
  // No alias can take the place of a command.
  const own = settings.filter(({ name, from }) => from === 'user' && !name.startsWith('alias.'))
  const used = own.filter(setting => !isHarmless(setting))
  if (used.length === 0) return undefined
  const leads = await Promise.all(used.map(setting => leadsOf(setting, top)))
  const version = await versionOf(leads.flat())
  if (!version) return 'unclear'
  return { ...version, digest: digestOf([used.map(({ name, value }) => [name, value]), version.digest]) }
}

function isHarmless({ name, value }: SettingInUse): boolean {
  const harmless = harmlessValue(name)
  return harmless instanceof RegExp ? harmless.test(value) : harmless !== undefined
}

async function leadsOf(setting: SettingInUse, top: string): Promise<readonly Lead[]> {
  const { name, value } = setting
  if (isFilter(name)) return [commandOf(setting, top)]
  if (name === 'core.hookspath') {
    const folder = pathOf(value, top)
    const hooks = [...(await programsIn(folder)).keys()].map(hook => systemPath().join(folder, hook))
    return hooks.map(path => ({ path, kind: 'program', top, self: path }))
  }
  // It can be a program with its arguments, or only the name of a file.
  const places = value.split(/\s+/).filter(word => /[\\/]/.test(word) && !word.includes('://'))
  return places.map(place => ({ path: pathOf(place, top), kind: 'whole' }))
}
