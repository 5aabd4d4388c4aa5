import type { ToolResult } from './contract.ts'

/** The result of a call that went wrong, told in Velmora's own words. It may have had its effect all the same. */
export function failure(error: string, sideEffect: ToolResult['sideEffect'] = 'none'): ToolResult {
  return { ok: false, content: [], error, sideEffect, untrusted: false }
}
