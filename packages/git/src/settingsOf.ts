import { homedir } from 'node:os'
import { systemPath } from '@velmora/ground'
import { askGit } from './askGit.ts'
import { placesWith } from './entries.ts'
import { type GitLine, valuesOf } from './gitLine.ts'
import type { Repository } from './Repository.ts'
import { type Git, type GitSetting, settingFrom, settingGiven, settingsIn } from './settings.ts'

type Folders = Pick<Repository, 'own' | 'common'>

export interface SettingsFile {
  readonly file: string
  /** Nothing when git can't read it. */
  readonly settings: readonly GitSetting[] | undefined
}

/** As deep as git itself follows them. */
const MAX_INCLUDED = 10

/**
 * Every settings file that a repository has or names, whatever the condition. `allow` hears of each one before anybody
 * looks at it, and may fail.
 */
export async function settingsFilesOf(
  repository: Folders,
  git: Git,
  allow: (file: string) => Promise<unknown> = async () => {},
): Promise<readonly SettingsFile[]> {
  const files = new Map<string, SettingsFile>()
  const add = async (file: string, depth: number): Promise<void> => {
    if (files.has(file)) return
    await allow(file)
    const settings = await settingsIn(file, git)
    files.set(file, { file, settings })
    if (depth === MAX_INCLUDED) return
    for (const { name, value } of settings ?? [])
      if (isInclude(name)) await add(pathOf(value, systemPath().dirname(file)), depth + 1)
  }
  for (const { place } of placesWith(repository, 'settings')) await add(place, 0)
  return [...files.values()]
}

export function isInclude(name: string): boolean {
  return /^include(?:if\..*)?\.path$/s.test(name)
}

/** A path of a setting, as git reads it. */
export function pathOf(value: string, folder: string): string {
  const { join, resolve } = systemPath()
  return /^~[\\/]/.test(value) ? join(homedir(), value.slice(2)) : resolve(folder, value)
}

/** What a repository itself sets. What its files include is left out, since that counts only once the user has read it. */
export async function settingsOf(repository: Folders, git: Git): Promise<readonly GitSetting[]> {
  const files = placesWith(repository, 'settings').map(({ place }) => settingsIn(place, git))
  const [shared = [], ofTree = []] = await Promise.all(files)
  const isRead = shared.findLast(({ name }) => name === 'extensions.worktreeconfig')?.value
  return /^(?:true|yes|on|1)$/i.test(isRead ?? '') ? [...shared, ...ofTree] : shared
}

export interface SettingInUse extends GitSetting {
  /** The user has some for all repositories, and a command can set others for itself. */
  readonly from: 'user' | 'repository' | 'command'
}

/**
 * All settings that a command would use in a folder, in its own order and by its own conditions. Only for a repository
 * whose places were judged.
 */
export async function settingsInUse(
  repository: Repository | undefined,
  folder: string,
  line: GitLine,
  git: Git,
): Promise<readonly SettingInUse[]> {
  const { ok, out, err } = await askGit('which settings', git, { folder, own: repository?.own })
  if (!ok) throw new Error(err.trim() || 'Git could not tell its settings.')
  const parts = out.split('\0')
  const stored = parts.flatMap((scope, index) => {
    const entry = parts[index + 1]
    // What was set for this question alone doesn't count.
    if (index % 2 !== 0 || !entry || scope === 'command') return []
    const isOfUser = scope === 'global' || scope === 'system'
    return { ...settingFrom(entry), from: isOfUser ? ('user' as const) : ('repository' as const) }
  })
  const given = valuesOf(line, '-c').map(text => ({ ...settingGiven(text), from: 'command' as const }))
  return [...stored, ...given]
}
