import { holdsPieces, replacePieces } from './changedPieces.ts'
import { leavesOut } from './leavesOut.ts'

export interface Proposal {
  readonly path: string
  /** What the block in the answer says that it holds. */
  readonly language: string | null
  readonly code: string
  /** The model was shown all of the file, so it can write it anew. */
  readonly knowsFile: boolean
}

/**
 * The text that a file would have with what a model proposes for it; `present` is null without a file. Fails with a
 * sentence for the user when the proposal can't be applied exactly, or would replace what the model has never read.
 */
export function proposedText(present: string | null, proposal: Proposal): string {
  const { path, language, code, knowsFile } = proposal
  if (holdsPieces(code)) return replacePieces(path, present ?? '', code)
  const isDiff = language === 'diff' && !/\.(?:diff|patch)$/i.test(path)
  if (isDiff || leavesOut(code, present ?? ''))
    throw new Error(`This holds only parts of ${path}, so it can't take the file's place. ${ASK}`)
  if (present && !knowsFile)
    throw new Error(`The AI hasn't seen all of ${path}, so this can't take the file's place. ${ASK}`)
  return code.endsWith('\n') ? code : `${code}\n`
}

const ASK = 'Attach the file and ask for only the pieces that change.'
