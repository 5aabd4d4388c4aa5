import { messageOf, programOnPath, sessionEnv, withProgramPath } from '@velmora/ground'
import { placeOf } from './entries.ts'
import { prepareLook } from './prepareGit.ts'
import { findRepository, type Repository } from './Repository.ts'
import { type RefusalOf, refusalOfAny } from './refusalOfAny.ts'
import { failedGit, type GitResult, type GitRun, runGit } from './runGit.ts'
import type { Git } from './settings.ts'

/**
 * Runs a look of Velmora's own, which nobody asked for, as when a project is opened. It never fails. The arguments are
 * its own too: those of anybody else go through `prepareGit`.
 */
export async function lookWithGit(
  folder: string,
  args: readonly string[],
  refusalOf: RefusalOf,
  input?: string,
): Promise<GitResult> {
  return runApart(folder, refusalOf, input, (repository, git) => prepareLook(args, folder, repository, git))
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
  return runApart(folder, refusalOf, entries, async (repository, git) => {
    const { env, ...run } = await prepareLook(['update-index', '-z', '--index-info'], folder, repository, git)
    return { ...run, env: { ...env, GIT_INDEX_FILE: placeOf(repository, 'index') } }
  })
}

async function runApart(
  folder: string,
  refusalOf: RefusalOf,
  input: string | undefined,
  prepare: (repository: Repository, git: Git) => Promise<GitRun>,
): Promise<GitResult> {
  const file = await programOnPath('git')
  if (!file) return failedGit('Git was not found. Check that it is installed.')
  const git = { file, env: await withProgramPath(sessionEnv(process.env)) }
  try {
    const found = await findRepository({ ...git, cwd: folder })
    if (found.kind !== 'found') return failedGit(found.kind === 'none' ? 'No repository.' : found.reason)
    const { repository } = found
    const refusal = await refusalOfAny(repository, refusalOf, git, { isLook: true })
    return refusal ? failedGit(refusal.reason) : await runGit(await prepare(repository, git), { input })
  } catch (error) {
    return failedGit(messageOf(error))
  }
}
