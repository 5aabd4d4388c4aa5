import type { ToolResult } from '../contract.ts'

/** The result of a call that did nothing. The sentence tells the model why. */
export function refusal(error: string): ToolResult {
  return { ok: false, content: [{ type: 'text', text: error }], error, sideEffect: 'none', untrusted: false }
}
