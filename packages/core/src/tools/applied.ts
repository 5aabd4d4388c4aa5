import type { Json } from '@velmora/ground/json'
import type { ToolResult } from './contract.ts'

/** The result of a call that changed something. The text is Velmora's own words to the model. */
export function applied(text: string, data?: Json): ToolResult {
  return {
    ok: true,
    content: [{ type: 'text', text }],
    ...(data !== undefined && { data }),
    sideEffect: 'applied',
    untrusted: false,
  }
}
