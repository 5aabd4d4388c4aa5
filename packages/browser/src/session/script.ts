import { type Json, parseJson } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { answerText, splitSections } from './answerSections.ts'

/** The automation server's tool for scripts of Velmora's own. No agent is offered it. */
export const RUN_SCRIPT = 'browser_run_code_unsafe'

/** What a script gave. */
export function scriptResult({ content, isError }: McpToolResult): Json | undefined {
  const result = splitSections(answerText(content)).find(({ title }) => title === 'Result')
  return isError ? undefined : parseJson(result?.lines.join('\n') ?? '')
}
