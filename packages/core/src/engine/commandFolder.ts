import { homedir } from 'node:os'
import { isWithin, realpathEffective, shareBehind } from '@velmora/ground'
import type { Grants } from '../policy/rules.ts'
import type { Action } from '../types/action.ts'

/** The folder in which an action runs a command, if it does. */
function folderOfCommand({ targets }: Action): string | undefined {
  const isCommand = targets.some(({ kind }) => kind === 'command')
  return isCommand ? targets.find(({ kind }) => kind === 'path')?.value : undefined
}

/** What a task may use while it runs a command that was allowed: also the folder where that works. */
export function withCommandFolder(grants: Grants, action: Action): Grants {
  const folder = folderOfCommand(action)
  if (folder === undefined || grants.scope !== 'open') return grants
  return { ...grants, directories: [...grants.directories, folder] }
}

/** Whether a command runs where all that the user has lies: who allows "node --version" there means no diary. */
export function runsAtHome(action: Action): boolean {
  const folder = folderOfCommand(action)
  return folder !== undefined && isWithin(homedir(), folder)
}

/** The same, by where links lead. */
export async function leadsHome(action: Action): Promise<boolean> {
  const folder = folderOfCommand(action)
  // Nobody has approved yet that a share is looked at.
  if (folder === undefined || (await shareBehind(folder)) !== undefined) return false
  const [place, home] = await Promise.all([folder, homedir()].map(realpathEffective))
  return place !== undefined && home !== undefined && isWithin(home, place)
}
