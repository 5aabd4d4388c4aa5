import { type GitLine, isPlain, useOf } from '@velmora/git'

/**
 * What a git command does to the project's files, as far as its options are known. Of any other nobody can tell what it
 * runs: what stands in front of the command can be a program, too.
 */
export function gitEffect(line: GitLine): 'keeps' | 'writes' | undefined {
  const use = useOf(line)
  // What it sets decides what runs from then on.
  if (!use?.isClear || !isPlain(line) || use.runs === 'words' || use.changes === 'settings') return undefined
  return use.changes === 'files' ? 'writes' : 'keeps'
}
