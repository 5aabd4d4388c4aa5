import { folderOf, gitLine, lookWithGit, type RefusalOf } from '@velmora/git'
import { type Command, programKey } from './classifyCommand.ts'

/**
 * Whether a commit that git refused would have been an empty one. Git says so in the user's language, and a hook that
 * refuses one ends alike.
 */
export async function hadNothingToCommit(
  { program, args, cwd }: Command,
  refusalOf: RefusalOf,
): Promise<boolean> {
  const line = gitLine(args)
  const isOther = line.rest.some(arg => /^--(?:am|allow-e)/.test(arg))
  if (programKey(program) !== 'git' || line.command !== 'commit' || isOther) return false
  const { ok, out } = await lookWithGit(folderOf(line, cwd), ['status', '--porcelain'], refusalOf)
  return ok && !out.trim()
}
