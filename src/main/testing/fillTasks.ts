import type { SqliteStore } from '@velmora/core'
import { sampleTask } from '@velmora/core/testing'

/** Stores finished tasks as long use leaves them: with the prompt and the tools that they began with. */
export function fillTasks(store: SqliteStore, count: number): void {
  const systemPrompt = 'You work for the user on their own computer — carefully. '.repeat(100)
  const toolNames = Array.from({ length: 40 }, (_, index) => `files_tool_${index}`)
  const description = 'Reads a file of the granted folders and gives its text, with line numbers. '.repeat(5)
  const toolSpecs = toolNames.map(name => ({ name, description, inputSchema: { type: 'object' } }))
  const intent = 'Sort the invoices in Downloads into folders by customer, and say which are unpaid. '.repeat(
    4,
  )
  const start = Date.parse('2026-01-01T00:00:00.000Z')
  store.transaction(() => {
    for (let index = 0; index < count; index++) {
      const createdAt = new Date(start + index * 60_000).toISOString()
      const given = { state: 'completed', intent, systemPrompt, toolNames, toolSpecs, createdAt } as const
      store.insertTask(sampleTask(`task_${index}`, given))
    }
  })
}
