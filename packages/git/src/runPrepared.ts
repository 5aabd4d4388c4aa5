import type { PreparedGit } from './PreparedGit.ts'
import { type GitResult, type Limits, runGit } from './runGit.ts'

/** Runs what `prepareGit` has made ready. Whoever shows its output as it comes starts it in another way. */
export async function runPrepared(
  { toRun }: Pick<Extract<PreparedGit, { readonly ok: true }>, 'toRun'>,
  limits?: Limits,
): Promise<GitResult> {
  return runGit(await toRun(), limits)
}
