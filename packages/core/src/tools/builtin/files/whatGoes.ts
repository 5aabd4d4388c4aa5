import { defaultRedactor } from '@velmora/ground'
import type { ApprovalDetail } from '../../../types/approval.ts'
import { linesGone } from './linesGone.ts'
import { presentFile } from './rewrite.ts'

/** As many as a file can hold that an agent writes. */
const MAX_BYTES = 1_048_576

/** What the user would no longer find in a file once it holds another text: its lines, if they can be told. */
export async function whatGoes(
  at: string,
  size: number,
  content: string,
): Promise<ApprovalDetail | undefined> {
  const { text, isWhole } = await presentFile(at, MAX_BYTES)
  if (!isWhole || (size > 0 && !text)) return { label: REPLACES, value: `All ${size} bytes of the file` }
  const lines = linesGone(await defaultRedactor.redactLong(text, 'model'), content)
  if (lines.length === 0) return undefined
  const label = lines.length === 1 ? 'The line that goes' : `The ${lines.length} lines that go`
  return { label, value: lines.join('\n') }
}

/** Of what is no text, or too long for one. */
export const REPLACES = 'Replaces'
