import { realpath } from 'node:fs/promises'
import { type GitResult, leadsBack, lookWithGit, type RefusalOf, stageWithGit } from '@velmora/git'
import { isWithin } from '@velmora/ground'

/** Runs git for a look at the project. No program that the project names runs. */
export async function lookAtProject(
  root: string,
  args: readonly string[],
  input?: string,
): Promise<GitResult> {
  return lookWithGit(root, args, refusalIn(root), input)
}

/** Sets what the next commit takes, by lines as "git update-index" reads them. */
export async function stageInProject(root: string, entries: string): Promise<GitResult> {
  return stageWithGit(root, entries, refusalIn(root))
}

/**
 * A project may use the repository in it, the one that it lies in, and the one that knows it as its own. Any other may
 * be one of the user's that whoever packed the project would like to see.
 */
export function refusalIn(root: string): RefusalOf {
  return async (place, of) => {
    const top = await realpath(root)
    if (isWithin(place, top)) return undefined
    const { tree, common } = of?.repository ?? {}
    const isItsOwn = place === tree || (common !== undefined && isWithin(place, common))
    const isAround = tree !== undefined && tree !== top && isWithin(top, tree)
    if (of && isItsOwn && (isAround || (await leadsBack(of.repository, of.git)))) return undefined
    return `"${place}" is outside the open folder.`
  }
}
