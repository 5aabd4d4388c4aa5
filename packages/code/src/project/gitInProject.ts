import { type AgreedPrograms, type PreparedGit, prepareGit } from '@velmora/git'
import { programOnPath, UserError, withProgramPath } from '@velmora/ground'
import type { TrustQuestion } from '../types/index.ts'
import { refusalIn } from './lookAtProject.ts'

/**
 * Gets a git command ready to run in the project. What the project brings along for it runs only after the user has read
 * it: `read` is the digest of the question that they agreed to.
 */
export async function gitInProject(
  folder: string,
  args: readonly string[],
  agreed: Pick<AgreedPrograms, 'includes' | 'add' | 'changedIn'>,
  read?: string,
): Promise<ToRun | TrustQuestion> {
  const file = await programOnPath('git')
  if (!file) throw new UserError('Git was not found. Install it, then try again.')
  const command = { file, args, cwd: folder, env: await withProgramPath(process.env) }
  const prepared = await prepareGit({ ...command, refusalOf: refusalIn(folder), asksForServers: true })
  if (!prepared.ok) throw new UserError(prepared.error)
  const { toRun, programs } = prepared
  if (programs && !agreed.includes(programs)) {
    const { text, digest } = programs
    const changed = agreed.changedIn(programs)
    const said = changed ? `${text}\n\nChanged since you last agreed:\n${changed}` : text
    if (read !== digest) return { programs: said, digest }
    agreed.add(programs)
  }
  return { toRun }
}

type ToRun = Pick<Extract<PreparedGit, { readonly ok: true }>, 'toRun'>
