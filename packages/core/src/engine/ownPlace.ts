import { homedir } from 'node:os'
import { isWithin, realpathEffective, shareBehind } from '@velmora/ground'
import type { Grants } from '../policy/rules.ts'
import type { Action } from '../types/action.ts'

/** The folder in which an action runs a command, if it does. */
function folderOfCommand({ targets }: Action): string | undefined {
  const isCommand = targets.some(({ kind }) => kind === 'command')
  return isCommand ? targets.find(({ kind }) => kind === 'path')?.value : undefined
}

/** The file that an action deletes, if it does. */
export function deletedFile(action: Action): string | undefined {
  const isFile = action.class === 'delete' && folderOfCommand(action) === undefined
  return isFile ? action.targets.find(({ kind }) => kind === 'path')?.value : undefined
}

/** What a task may use while it does what was allowed: also the folder where its command works, or the file that goes. */
export function withOwnPlace(grants: Grants, action: Action): Grants {
  const place = folderOfCommand(action) ?? deletedFile(action)
  if (place === undefined || grants.scope !== 'open') return grants
  return { ...grants, directories: [...grants.directories, place] }
}

/**
 * Whether an answer opens no place for later steps. Who allows "node --version" where all that they have lies means no
 * diary, and a file that was deleted is gone.
 */
export function opensNoPlace(action: Action): boolean {
  const folder = folderOfCommand(action)
  return folder === undefined ? deletedFile(action) !== undefined : isWithin(homedir(), folder)
}

/** The same, by where links lead. */
export async function leadsHome(action: Action): Promise<boolean> {
  const folder = folderOfCommand(action)
  // Nobody has approved yet that a share is looked at.
  if (folder === undefined || (await shareBehind(folder)) !== undefined) return false
  const [place, home] = await Promise.all([folder, homedir()].map(realpathEffective))
  return place !== undefined && home !== undefined && isWithin(home, place)
}
