import type { TrustQuestion } from '../../../src/shared/bridge/index.ts'
import type { WorkbenchApi } from '../WorkbenchApi.ts'

/**
 * Does something once the user has read what it runs of the project's. `run` gets the digest of the question that they
 * agreed to. Gives nothing when they don't agree.
 */
export async function askForTrust<T extends object | null>(
  run: (read?: string) => Promise<T | TrustQuestion>,
  yes: string,
  api: Pick<WorkbenchApi, 'confirm'>,
  what = 'With this, git runs or follows what came with the project',
): Promise<T | undefined> {
  let answer = await run()
  while (isQuestion(answer)) {
    if (!(await api.confirm(textOf(answer, what), yes))) return undefined
    answer = await run(answer.digest)
  }
  return answer
}

function isQuestion(answer: object | null): answer is TrustQuestion {
  return answer !== null && 'programs' in answer
}

function textOf({ programs }: TrustQuestion, what: string): string {
  return `${what}:\n\n${programs}\n\nAgree only if you trust where this comes from. Velmora asks again whenever any of it may have changed.`
}
