import { type GitLine, isLook } from '@velmora/git'

/** Whether what a git command does can be taken back. */
export function canBeUndone(line: GitLine): boolean {
  const { command, rest } = line
  if (isLook(line) || !command) return true
  if (LISTS.has(command)) return rest.every(arg => LIST_OPTIONS.has(arg))
  return ADDS.has(command) && !rest.some(arg => TAKES_AWAY.test(arg))
}

/** These look only when they are asked for nothing else. */
const LISTS = new Set(['branch', 'remote', 'tag'])
const LIST_OPTIONS = new Set('-a -l -r -v -vv --all --list --remotes --show-current --verbose'.split(' '))

/** Git keeps everything that was there before. */
const ADDS = new Set('add cherry-pick commit fetch init merge mv rev-parse revert'.split(' '))
const TAKES_AWAY = /^(?:-f|--force|--prune|-p)$/
