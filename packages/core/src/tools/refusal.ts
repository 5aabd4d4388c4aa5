import { plainLine } from '@velmora/ground'
import type { ToolResult } from './contract.ts'

/**
 * The result of a call that did nothing. The sentence tells the model why. It may quote a file's name, and the model
 * reads it as Velmora's own words.
 */
export function refusal(sentence: string): ToolResult {
  const error = plainLine(sentence)
  return { ok: false, content: [{ type: 'text', text: error }], error, sideEffect: 'none', untrusted: false }
}
