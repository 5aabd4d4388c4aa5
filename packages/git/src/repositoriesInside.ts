import { type Dirent, readdirSync } from 'node:fs'
import { systemPath, TimeSlice } from '@velmora/ground'
import { placeOf, READ_IN_TREES } from './entries.ts'
import { isGitFolder } from './isGitFolder.ts'
import { commonFolderOf, type Repository, repositoryIn } from './Repository.ts'
import { refuseTraps } from './refuseTraps.ts'
import type { Git } from './settings.ts'

/**
 * The repositories among a project's files, and those that it keeps for its submodules: git starts itself in them, with
 * their settings. Ignored folders count too, because another branch can make them submodules.
 */
export async function repositoriesInside(
  repository: Repository,
  git: Git,
  signal?: AbortSignal,
): Promise<readonly Repository[]> {
  const { join } = systemPath()
  const { tree } = repository
  const found: Repository[] = []
  const slice = new TimeSlice()

  const enterTree = async (folder: string, isTop: boolean): Promise<void> => {
    await slice.pause()
    signal?.throwIfAborted()
    for (const entry of entriesOf(folder)) {
      if (entry.name.toLowerCase() === '.git') {
        if (isTop) continue
        await refuseTraps(folder, git)
        const inside = await repositoryIn(folder)
        if (inside) found.push(inside)
      } else if (entry.isFIFO() && READ_IN_TREES.includes(entry.name.toLowerCase()))
        throw new Error(`"${join(folder, entry.name)}" is no file but a pipe, for which git would wait.`)
      else if (entry.isDirectory()) await enterTree(join(folder, entry.name), false)
    }
  }
  const enterModules = async (folder: string): Promise<void> => {
    signal?.throwIfAborted()
    for (const entry of entriesOf(folder)) {
      const own = join(folder, entry.name)
      if (!entry.isDirectory()) continue
      if (!isGitFolder(own)) await enterModules(own)
      else {
        await refuseTraps(own, git)
        found.push({ own, common: await commonFolderOf(own), tree: undefined })
        await enterModules(placeOf({ own, common: own }, 'modules'))
      }
    }
  }

  if (tree !== undefined) await enterTree(tree, true)
  await enterModules(placeOf(repository, 'modules'))
  // The tree of a submodule was found first, and its settings may name it.
  return [...new Map(found.reverse().map(each => [each.own, each])).values()]
}

/** One that can't be read is none for git either. */
function entriesOf(folder: string): readonly Dirent[] {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}
