import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { median, type Report } from '../../../../test/support/benchmark.ts'
import { sampleTask } from '../testing/records.ts'
import type { Task } from '../types/task.ts'
import { SqliteStore } from './SqliteStore.ts'

const TASKS = 10_000
const EVENTS_PER_TASK = 50

/** Years of use: every task carries its prompt and the thirty tools that it was offered. */
export default async function bench(report: Report) {
  const folder = mkdtempSync(join(tmpdir(), 'store-bench-'))
  try {
    const empty = join(folder, 'empty.db')
    const full = join(folder, 'full.db')
    ;(await SqliteStore.open(empty)).close()
    fill(await SqliteStore.open(full))

    const emptyMs = await timeOpening(empty)
    const fullMs = await timeOpening(full)
    report({
      name: `open a store of ${TASKS} tasks and ${TASKS * EVENTS_PER_TASK} events`,
      value: milliseconds(fullMs),
      against: `at most 50 ms more than an empty one (${milliseconds(emptyMs)})`,
    })

    const store = await SqliteStore.open(full)
    const list = () => store.listTasks({ parentId: null, limit: 300 })
    const first = time(list)
    report({ name: 'list the newest 300 tasks, first time', value: milliseconds(first), against: '' })
    report({
      name: 'list the newest 300 tasks, asked again',
      value: milliseconds(medianOf(9, () => time(list))),
      against: 'at most 20 ms',
    })
    const summaries = () => store.listTaskSummaries({ parentId: null, limit: 300 })
    report({
      name: 'the same without what only the model needs',
      value: milliseconds(medianOf(9, () => time(summaries))),
      against: 'at most 20 ms',
    })
    const { id, usage } = list()[0] ?? sampleTask('')
    const update = () => void store.updateTask(id, { usage: { ...usage, toolCalls: usage.toolCalls + 1 } })
    report({
      name: 'update such a task',
      value: milliseconds(medianOf(999, () => time(update))),
      against: 'a few hundredths of a millisecond',
    })
    store.close()
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

function fill(store: SqliteStore): void {
  const start = Date.parse('2026-01-01T00:00:00.000Z')
  store.transaction(() => {
    for (let index = 0; index < TASKS; index++) {
      const createdAt = new Date(start + index * 60_000).toISOString()
      const id = `task_${String(index).padStart(6, '0')}`
      store.insertTask(sampleTask(id, { ...FROZEN, state: 'completed', createdAt }))
      for (let event = 0; event < EVENTS_PER_TASK; event++) {
        store.appendEvent(id, 'agent.message', { message: 'I’ll read the file that you named first.' })
      }
    }
  })
  store.close()
}

const FROZEN: Partial<Task> = {
  systemPrompt: 'You work for the user on their own computer — carefully. '.repeat(100),
  toolSpecs: Array.from({ length: 30 }, (_, index) => ({
    name: `tool_${index}`,
    description: 'Reads a file of the granted folders and gives its text, with line numbers. '.repeat(3),
    inputSchema: {
      type: 'object',
      properties: Object.fromEntries(
        ['path', 'offset', 'limit', 'pattern'].map(name => [
          name,
          { type: 'string', description: `The ${name}.` },
        ]),
      ),
      required: ['path'],
      additionalProperties: false,
    },
  })),
}

async function timeOpening(file: string): Promise<number> {
  const times: number[] = []
  for (let run = 0; run < 9; run++) {
    const start = performance.now()
    const store = await SqliteStore.open(file)
    times.push(performance.now() - start)
    store.close()
  }
  return median(times)
}

function time(work: () => unknown): number {
  const start = performance.now()
  work()
  return performance.now() - start
}

function medianOf(runs: number, measure: () => number): number {
  return median(Array.from({ length: runs }, measure))
}

function milliseconds(value: number): string {
  return `${value.toFixed(2)} ms`
}
