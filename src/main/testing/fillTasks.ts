import type { SqliteStore } from '@velmora/core'
import { sampleTask } from '@velmora/core/testing'

/** The id of a stored record, in the form that the page may send. */
export function storedId(prefix: string, index: number): string {
  return `${prefix}_${String(index).padStart(24, '0')}`
}

/** When the task of this number was created. */
export function storedAt(index: number): string {
  return new Date(Date.parse('2026-01-01T00:00:00.000Z') + index * 60_000).toISOString()
}

/** Stores finished tasks as long use leaves them: with the prompt and the tools that they began with. */
export function fillTasks(store: SqliteStore, count: number): void {
  const systemPrompt = 'You work for the user on their own computer — carefully. '.repeat(100)
  const toolNames = Array.from({ length: 40 }, (_, index) => `files_tool_${index}`)
  const description = 'Reads a file of the granted folders and gives its text, with line numbers. '.repeat(5)
  const toolSpecs = toolNames.map(name => ({ name, description, inputSchema: { type: 'object' } }))
  const intent = 'Sort the invoices in Downloads into folders by customer, and say which are unpaid. '.repeat(
    4,
  )
  store.transaction(() => {
    for (let index = 0; index < count; index++) {
      const createdAt = storedAt(index)
      const given = { state: 'completed', intent, systemPrompt, toolNames, toolSpecs, createdAt } as const
      store.insertTask(sampleTask(storedId('task', index), given))
    }
  })
}
