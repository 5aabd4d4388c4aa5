import { homedir } from 'node:os'
import { isWithin, systemPath } from '@velmora/ground'
import type { Grants } from '../../policy/rules.ts'
import type { Action, Target } from '../../types/action.ts'

/**
 * The folder to offer with a file when another one of it is allowed already: who reads a diary file by file shouldn't be
 * asked about each. Never one that holds everything, nor a hidden one, where keys and settings lie.
 */
export function sharedFolder(
  action: Pick<Action, 'targets'>,
  targets: readonly Target[],
  { directories }: Grants,
): Target | undefined {
  const { dirname } = systemPath()
  const [file] = targets
  const isCommand = action.targets.some(({ kind }) => kind === 'command')
  if (isCommand || targets.length !== 1 || file?.kind !== 'path') return undefined
  const folder = dirname(file.value)
  if (isPrivate(folder)) return undefined
  const hasOther = directories.some(other => other !== folder && dirname(other) === folder)
  return hasOther ? { kind: 'path', value: folder } : undefined
}

/** Whether a folder holds everything, or a place is hidden, as are those where keys and settings lie. */
export function isPrivate(place: string): boolean {
  return IS_HIDDEN.test(place) || isWithin(homedir(), place) || systemPath().dirname(place) === place
}

/** Each system hides them in its own way. */
const IS_HIDDEN = /[\\/](?:\.[^\\/]|(?:AppData|Library|ProgramData)(?:[\\/]|$))/i
