import { stat } from 'node:fs/promises'
import { shareBehind, systemPath } from '@velmora/ground'
import { placeOf, READ_IN_TREES } from './entries.ts'
import type { Git } from './settings.ts'
import { pathOf, settingsFilesOf } from './settingsOf.ts'
import { pathInText, smallText } from './smallText.ts'

/**
 * Fails when the repository of a project would hold whoever opens it, at a pipe that never ends, or give the user away:
 * Windows signs in to a network share wherever it only looks at one, so none may be named but that on which the project
 * lies. This comes before git or anybody else goes to places that a stranger has packed.
 */
export async function refuseTraps(tree: string, git: Git): Promise<void> {
  const { dirname, parse, resolve } = systemPath()
  const shareOf = async (place: string) => parse((await shareBehind(place)) ?? '').root.toLowerCase()
  const ownShare = await shareOf(tree)
  const checkShare = async (place: string) => {
    const share = await shareOf(place)
    if (share && share !== ownShare) throw new Error(`it names a place on another computer, "${place}".`)
  }
  const check = async (...path: readonly string[]): Promise<string> => {
    const place = resolve(...path)
    await checkShare(place)
    const status = await stat(place).catch(() => undefined)
    if (status && !status.isFile() && !status.isDirectory() && place !== '/dev/null')
      throw new Error(`"${place}" is no file but a pipe or a device, for which git would wait.`)
    return place
  }

  const checkRepository = async (own: string): Promise<void> => {
    // Git passes over it then. What else stands there is for git to say.
    if ((await smallText(await check(own, 'HEAD')).catch(() => '')) === undefined) return
    const lead = await smallText(await check(own, 'commondir'))
    const common = lead === undefined ? own : await check(own, pathInText(lead))
    const repository = { own, common }
    const objects = placeOf(repository, 'objects')
    const stores = await smallText(await check(objects, 'info/alternates'))
    for (const store of stores?.split('\n') ?? []) await check(objects, store)
    for (const { file, settings } of await settingsFilesOf(repository, git, check))
      for (const { name, value } of settings ?? [])
        if (IS_PLACE.test(name)) await checkShare(pathOf(value, dirname(file)))
  }

  const entry = await check(tree, '.git')
  for (const name of READ_IN_TREES) await check(tree, name)
  // A folder is no text.
  const lead = await smallText(entry).catch(() => undefined)
  await checkRepository(lead ? await check(tree, pathInText(lead).replace(/^gitdir: /, '')) : entry)
  // It may be a repository itself, without a project around it.
  await checkRepository(tree)
}

/** Git looks there already when it only finds the repository, or Velmora does when it judges a command. */
const IS_PLACE = /^core\.(?:worktree|hookspath)$/
