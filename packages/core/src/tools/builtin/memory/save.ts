import { defaultRedactor, newId, type Redactor, textIn } from '@velmora/ground'
import type { SqliteStore } from '../../../store/SqliteStore.ts'
import { applied } from '../../applied.ts'
import type { ToolContext, ToolDescriptor, ToolInput, ToolResult } from '../../contract.ts'
import { found } from '../../found.ts'
import { refusal } from '../../refusal.ts'
import { recordSchema } from '../../schema.ts'
import { MEMORY_MAX_CHARS, MEMORY_MAX_ENTRIES } from './MemoryEntry.ts'

const MAX_SUMMARY = 160

export const memorySave: ToolDescriptor = {
  name: 'memory_save',
  title: 'Save to memory',
  description: `Remember one fact for future tasks (at most ${MEMORY_MAX_CHARS} characters): a preference the user stated, where something lives, how a recurring job is done. The user approves each save and can delete it later. Never save secrets. "shared": true (only if you have shared-write memory) makes it readable by other agents with shared memory access.`,
  inputSchema: recordSchema(['text'], {
    text: { type: 'string', minLength: 1, maxLength: MEMORY_MAX_CHARS },
    shared: { type: 'boolean' },
  }),
  provider: 'memory',
  category: 'memory',
  background: true,
  readOnly: false,
  idempotent: true,
  timeoutMs: 5_000,
  classify(input) {
    const text = defaultRedactor.redact(oneLine(textIn(input, 'text')))
    const where = input.shared === true ? ' (shared with other agents)' : ''
    return {
      class: 'write_local',
      summary: `Remember${where}: "${text.slice(0, MAX_SUMMARY)}"`,
      because: { words: 'later tasks will read this', isClause: true },
      // Nobody can approve what they don't see.
      ...(text.length > MAX_SUMMARY
        ? { heading: `Remember this${where}`, targets: [{ kind: 'text', value: text }] }
        : { targets: [] }),
      consequential: false,
      reversible: true,
      needsForeground: false,
    }
  },
}

interface Memory {
  readonly store: SqliteStore
  readonly redactor: Redactor
}

export function save({ store, redactor }: Memory, input: ToolInput, ctx: ToolContext): ToolResult {
  const { agent, task, log } = ctx
  const isShared = input.shared === true
  if (isShared && agent.memoryScope !== 'shared_write')
    return refusal(
      'This agent may only save to its own private memory. The user can share a memory from Velmora if it is useful to other agents.',
    )
  const text = redactor.beginningOf(oneLine(textIn(input, 'text')), MEMORY_MAX_CHARS)
  if (!text) return refusal('Nothing to remember.')

  const agentId = isShared ? null : agent.id
  const known = store.listMemories({ agentId, limit: MEMORY_MAX_ENTRIES + 1 })
  if (known.some(memory => memory.text === text))
    return { ...found('Already remembered.', { duplicate: true }), untrusted: false }
  if (known.length >= MEMORY_MAX_ENTRIES)
    return refusal(
      `Memory is full (${MEMORY_MAX_ENTRIES} entries). Ask the user to delete old memories in Velmora before saving more.`,
    )
  const id = newId('mem')
  const createdAt = new Date().toISOString()
  store.insertMemory({ id, agentId, text, sourceTaskId: task.id, createdAt })
  log(isShared ? 'Saved to shared memory.' : 'Saved to private memory.')
  return applied(isShared ? 'Remembered in shared memory.' : 'Remembered.', { id })
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
