import { isWindows, shareBehind, systemPath } from '@velmora/ground'
import { type Git, type GitSetting, settingsIn } from './settings.ts'
import { pathInText, smallText } from './smallText.ts'

/**
 * Fails when the repository of a project names a place on a network share, unless it lies on that itself. Windows signs
 * the user in wherever it only looks at one, so this comes before git or anybody else goes to places that a stranger
 * has packed.
 */
export async function refuseShares(tree: string, git: Git): Promise<void> {
  if (!isWindows()) return
  const { dirname, join, parse, resolve } = systemPath()
  const shareOf = async (place: string) => parse((await shareBehind(place)) ?? '').root.toLowerCase()
  const ownShare = await shareOf(tree)
  const check = async (...path: readonly string[]): Promise<string> => {
    const place = resolve(...path)
    const share = await shareOf(place)
    if (share && share !== ownShare) throw new Error(`it names a place on another computer, "${place}".`)
    return place
  }

  const checkSettings = async (file: string, depth = 0): Promise<void> => {
    for (const setting of (await settingsIn(file, git)) ?? []) {
      if (!isPlace(setting)) continue
      const place = await check(dirname(file), setting.value)
      if (setting.name.startsWith('include') && depth < MAX_INCLUDED) await checkSettings(place, depth + 1)
    }
  }
  const checkRepository = async (own: string): Promise<void> => {
    const lead = await smallText(await check(own, 'commondir'))
    const common = lead === undefined ? own : await check(own, pathInText(lead))
    const stores = await smallText(await check(common, 'objects/info/alternates'))
    for (const store of stores?.split('\n') ?? []) await check(common, 'objects', store)
    await checkSettings(join(common, 'config'))
    await checkSettings(join(own, 'config.worktree'))
  }

  const entry = await check(tree, '.git')
  // A folder is no text.
  const lead = await smallText(entry).catch(() => undefined)
  await checkRepository(lead ? await check(tree, pathInText(lead).replace(/^gitdir: /, '')) : entry)
  // It may be a repository itself, without a project around it.
  await checkRepository(tree)
}

/** As deep as git itself follows them. */
const MAX_INCLUDED = 10

/** Git looks there already when it only finds the repository, or Velmora does when it judges a command. */
function isPlace({ name }: GitSetting): boolean {
  return /^(?:include(?:if\..*)?\.path|core\.(?:worktree|hookspath))$/s.test(name)
}
