import type { Grants } from '../policy/rules.ts'
import type { ToolContext } from '../tools/contract.ts'
import { createDefaultOperatorAgent } from '../types/agent.ts'
import { sampleTask } from './records.ts'

/** What a tool is called with, and the notes that it leaves in the task's history. */
export function toolContext(
  grants: Partial<Grants> = {},
  signal = new AbortController().signal,
): ToolContext & { readonly notes: readonly string[] } {
  const notes: string[] = []
  const agent = createDefaultOperatorAgent('2026-01-01T00:00:00.000Z')
  return {
    task: sampleTask('task'),
    agent,
    grants: { ...agent.grants, ...grants },
    toolCallId: 'call',
    idempotencyKey: 'key',
    signal,
    notes,
    log: message => notes.push(message),
  }
}
