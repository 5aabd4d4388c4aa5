import { digestOf, plainLine } from '@velmora/ground'
import { readProgram } from '@velmora/programs'
import { type Brought, isInTree, placeIn, versioned } from './brought.ts'
import type { ForeignPrograms } from './PreparedGit.ts'
import type { Repository } from './Repository.ts'

interface Folders extends Pick<Repository, 'own' | 'common'> {
  /** Of the project. */
  readonly top: string
}

/**
 * What the user has to read of all that a command would run or follow, and whether an answer to it can last. Only a command
 * that keeps the project's files as they are runs what was read.
 */
export async function foreignPrograms(
  brought: readonly Brought[],
  folders: Folders,
  keepsFiles: boolean,
): Promise<ForeignPrograms> {
  const { top } = folders
  const leads = brought.flatMap(each => each.leads ?? [])
  const { isUnclear, digest, files, ...others } = await readProgram(leads)
  const used = [...files]
    .filter(([file]) => !leads.some(({ path }) => path === file))
    .map(([file, digest]) => versioned(`${placeIn({ top }, file)} (used by these)`, digest))
  const text = [...new Set([...brought, ...used].map(each => plainLine(each.text)))].sort().join('\n')
  const isChangeable =
    brought.some(each => each.isInTree) || [...files.keys()].some(file => isInTree(file, folders))
  return {
    ...others,
    text,
    folder: top,
    files,
    digest: digestOf([text, digest]),
    lasts: !isUnclear && !brought.some(each => each.isUnclear) && (keepsFiles || !isChangeable),
  }
}
