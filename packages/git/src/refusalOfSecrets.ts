import type { GitLine } from './gitLine.ts'
import { mayBeSecret } from './mayBeSecret.ts'
import type { Repository } from './Repository.ts'
import type { Git } from './settings.ts'
import { settingsInUse } from './settingsOf.ts'
import { isLook, useOf } from './useOf.ts'

/** Why a command may not list the user's own settings, if one of them can hold a password. A single one can be asked for. */
export async function refusalOfSecrets(
  line: GitLine,
  folder: string,
  repository: Repository | undefined,
  git: Git,
): Promise<string | undefined> {
  const { options, words } = useOf(line)?.given ?? { words: [] }
  const isSingle = words.length > 0 && !options?.has('--get-regexp') && !options?.has('--regexp')
  const isOwn = options?.has('--local') || options?.has('--worktree') || options?.has('--name-only')
  if (line.command !== 'config' || !isLook(line) || isSingle || isOwn) return undefined
  const settings = await settingsInUse(repository, folder, line, git)
  const secret = settings.find(({ from, name, value }) => from === 'user' && mayBeSecret(name, value))
  return (
    secret &&
    `Nothing was run, since "${secret.name}" would show too, and that can hold a password. Ask for single settings, as in "git config user.name", or for the project's with "git config --local --list".`
  )
}
