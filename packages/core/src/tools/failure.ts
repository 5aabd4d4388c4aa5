import type { ToolResult } from './contract.ts'
import { asProblem, type Problem } from './problem.ts'

/** The result of a call that went wrong, told in Velmora's own words. It may have had its effect all the same. */
export function failure(
  problem: string | Problem,
  sideEffect: ToolResult['sideEffect'] = 'none',
): ToolResult {
  return { ok: false, content: [], ...asProblem(problem), sideEffect, untrusted: false }
}
