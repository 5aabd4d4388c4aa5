import { join } from 'node:path'
import { ifPresent, readOrdinary, UserError } from '@velmora/ground'
import { lookAtProject } from './lookAtProject.ts'

const MAX_NAMED = 5
const MARKS = /^(?:<{7}|>{7}) /m

/** Git would commit a file with the marks of its conflicts as if they were text. Fails with what is left to do. */
export async function refuseConflicts(folder: string): Promise<void> {
  const marked: string[] = []
  const undecided: string[] = []
  for (const [path, sides] of await unmergedFiles(folder)) {
    const content = await ifPresent(readOrdinary(join(folder, path)))
    // Whoever deletes it has decided.
    if (content === undefined) continue
    if (MARKS.test(content.toString('latin1'))) marked.push(path)
    // Nothing in it tells whether somebody has looked.
    else if (sides.length < 2 || content.includes(0)) undecided.push(path)
  }
  const problems = [
    ...(marked.length > 0
      ? [
          `Still in conflict: ${listed(marked)}. Keep what is right between the marks <<<<<<< and >>>>>>>, and save.`,
        ]
      : []),
    ...(undecided.length > 0
      ? [
          `Git could not merge ${listed(undecided)}. Keep it with "git add" or drop it with "git rm" in the terminal.`,
        ]
      : []),
  ]
  if (problems.length > 0) throw new UserError(problems.join(' '))
}

/** Each with the sides of the merge that have it: 2 is this branch, 3 the other one. */
async function unmergedFiles(folder: string): Promise<ReadonlyMap<string, readonly string[]>> {
  const { out } = await lookAtProject(folder, ['ls-files', '--unmerged', '-z'])
  const files = new Map<string, string[]>()
  for (const entry of out.split('\0').filter(Boolean)) {
    const [about = '', path = ''] = entry.split('\t')
    const side = about.slice(-1)
    const sides = files.get(path) ?? []
    files.set(path, side === '1' ? sides : [...sides, side])
  }
  return files
}

function listed(paths: readonly string[]): string {
  const more = paths.length - MAX_NAMED
  return paths.slice(0, MAX_NAMED).join(', ') + (more > 0 ? ` and ${more} more` : '')
}
