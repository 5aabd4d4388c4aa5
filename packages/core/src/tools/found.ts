import type { Json } from '@velmora/ground/json'
import type { ToolResult } from './contract.ts'

/** The result of a call that looked at the disk or the web. What was found there is outside text to the model. */
export function found(text: string, data?: Json): ToolResult {
  return {
    ok: true,
    content: [{ type: 'text', text }],
    ...(data !== undefined && { data }),
    sideEffect: 'none',
    untrusted: true,
  }
}
