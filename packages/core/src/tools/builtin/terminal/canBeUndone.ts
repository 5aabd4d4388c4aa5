import { type GitLine, isLook } from '@velmora/git'

/** Whether what a git command does can surely be taken back. */
export function canBeUndone(line: GitLine): boolean {
  const { command, rest } = line
  if (isLook(line) || (command === 'remote' && rest.every(arg => arg === '-v'))) return true
  return ADDS.has(command) && rest.every(arg => !arg.startsWith('-') || KEEPS_EARLIER.test(arg))
}

/** Git keeps everything that was there before. */
const ADDS = new Set('add cherry-pick commit fetch init merge mv revert'.split(' '))

/** Other options can overwrite something, or name a program. */
export const KEEPS_EARLIER =
  /^(?:--|-[aAmnquv]+|--(?:all|amend|continue|ff-only|message(?:=.*)?|no-edit|no-ff|quiet|signoff|tags|update|verbose))$/s
