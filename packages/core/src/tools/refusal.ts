import { plainLine } from '@velmora/ground'
import type { ToolResult } from './contract.ts'
import { asProblem, type Problem } from './problem.ts'

/**
 * The result of a call that did nothing. The sentence tells the model why. It may quote a file's name, and the model
 * reads it as Velmora's own words.
 */
export function refusal(problem: string | Problem): ToolResult {
  const { error, advice } = asProblem(problem)
  const text = plainLine(error)
  return {
    ok: false,
    content: [{ type: 'text', text }],
    error: text,
    ...(advice && { advice: plainLine(advice) }),
    sideEffect: 'none',
    untrusted: false,
  }
}
