import { parseRecord } from '@velmora/ground/json'
import type { CallVerification } from '../types/toolCall.ts'

/** Whether an answer that came as a success says by itself that nothing was done, as many services and servers do. */
export function saysNotDone(answer: string): boolean {
  const { success, ok } = parseRecord(answer) ?? {}
  return success === false || ok === false
}

/** Of an answer that speaks of an error without saying whether anything was done. No later look makes it a success. */
export const SPEAKS_OF_ERROR: CallVerification = {
  passed: false,
  method: 'its own answer',
  detail: 'It answered with an error, but may have taken effect.',
}
