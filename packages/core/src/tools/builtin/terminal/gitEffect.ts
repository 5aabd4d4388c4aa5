import { type GitLine, isLook } from '@velmora/git'
import { KEEPS_EARLIER } from './canBeUndone.ts'

/**
 * What a git command does to the project's files, as far as its options are known. Of any other nobody can tell what it
 * runs: what stands in front of the command can be a program, too.
 */
export function gitEffect(line: GitLine): 'keeps' | 'writes' | undefined {
  if (isLook(line)) return 'keeps'
  const { options, command, rest } = line
  if (!options.every((option, index) => option === '-C' || options[index - 1] === '-C')) return undefined
  if (!rest.every(arg => !arg.startsWith('-') || KEEPS_EARLIER.test(arg) || RUNS_NOTHING.test(arg)))
    return undefined
  if (KEEPS.has(command)) return 'keeps'
  return WRITES.has(command) ? 'writes' : undefined
}

const RUNS_NOTHING = /^--(?:autostash|prune|rebase)$/

const KEEPS = new Set('add commit fetch ls-remote push tag'.split(' '))

/** These bring along files that others wrote. */
const WRITES = new Set(
  'am apply checkout cherry-pick clone merge mv pull rebase reset restore revert rm stash switch'.split(' '),
)
