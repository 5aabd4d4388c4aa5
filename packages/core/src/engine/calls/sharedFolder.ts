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
  if (folder === file.value || IS_HIDDEN.test(folder) || isWithin(homedir(), folder)) return undefined
  const hasOther = directories.some(other => other !== folder && dirname(other) === folder)
  return hasOther ? { kind: 'path', value: folder } : undefined
}

/** Each system hides them in its own way. */
const IS_HIDDEN = /[\\/](?:\.[^\\/]|(?:AppData|Library|ProgramData)(?:[\\/]|$))/i
