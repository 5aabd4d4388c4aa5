import { messageOf, programOnPath, sessionEnv, withProgramPath } from '@velmora/ground'
import { placeOf } from './entries.ts'
import { gitLine } from './gitLine.ts'
import { prepareLook } from './prepareLook.ts'
import { findRepository, type Repository } from './Repository.ts'
import { type RefusalOf, refusalOfAny } from './refusalOfAny.ts'
import { failedGit, type GitResult, runGit } from './runGit.ts'
import type { Git } from './settings.ts'
import { isLook } from './useOf.ts'

/**
 * Runs a look of Velmora's own, which nobody asked for, as when a project is opened. It never fails. Those of anybody else
 * go through `prepareGit`.
 */
export async function lookWithGit(
  folder: string,
  args: readonly string[],
  refusalOf: RefusalOf,
  input?: string,
): Promise<GitResult> {
  return inRepository(folder, refusalOf, (repository, git) => lookInto(repository, folder, args, git, input))
}

/** The same in a repository that was judged. Whatever isn't known to only look is refused. */
export async function lookInto(
  repository: Repository,
  folder: string,
  args: readonly string[],
  git: Git,
  input?: string,
): Promise<GitResult> {
  const line = gitLine(args)
  if (!isLook(line)) return failedGit(`"git ${args.join(' ')}" could do more than look.`)
  return runGit(await prepareLook(line, folder, repository, git), { input })
}

/**
 * Sets what the next commit takes, by lines as "git update-index" reads them. As with a look, nothing of the repository
 * runs. It never fails.
 */
export async function stageWithGit(
  folder: string,
  entries: string,
  refusalOf: RefusalOf,
): Promise<GitResult> {
  return inRepository(folder, refusalOf, async (repository, git) => {
    const line = gitLine(['update-index', '-z', '--index-info'])
    const { env, ...run } = await prepareLook(line, folder, repository, git)
    const index = { GIT_INDEX_FILE: placeOf(repository, 'index') }
    return runGit({ ...run, env: { ...env, ...index } }, { input: entries })
  })
}

async function inRepository(
  folder: string,
  refusalOf: RefusalOf,
  run: (repository: Repository, git: Git) => Promise<GitResult>,
): Promise<GitResult> {
  const file = await programOnPath('git')
  if (!file) return failedGit('Git was not found. Check that it is installed.')
  const git = { file, env: await withProgramPath(sessionEnv(process.env)) }
  try {
    const found = await findRepository({ ...git, cwd: folder })
    if (found.kind !== 'found') return failedGit(found.kind === 'none' ? 'No repository.' : found.reason)
    const { repository } = found
    const refusal = await refusalOfAny(repository, refusalOf, git, { isLook: true })
    return refusal ? failedGit(refusal.reason) : await run(repository, git)
  } catch (error) {
    return failedGit(messageOf(error))
  }
}
