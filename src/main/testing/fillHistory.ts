import { DEFAULT_AGENT_ID, type SqliteStore } from '@velmora/core'
import { sampleAction, sampleApproval, sampleCall } from '@velmora/core/testing'
import { storedId } from './fillTasks.ts'

const STEPS = 12
const RUNS = 200
const MEMORIES = 400
const FACTS = 100

/** What a task leaves besides its own record: its conversation, its steps, one approval, and what it cost. */
export function fillSteps(store: SqliteStore, taskId: string, at: string): void {
  const resultText = 'Invoice 2026-118, Moreau & Fils, 1 240.00 EUR, due on the 14th. '.repeat(30)
  for (let seq = 1; seq <= STEPS; seq++) {
    const id = `call_${taskId}_${seq}`
    const step = { toolCallId: id, tool: 'files_read', summary: 'Read a file' }
    const message = { type: 'tool_use', id, name: 'files_read', input: { path: '/home/me/Downloads/a.pdf' } }
    const result = { type: 'tool_result', tool_use_id: id, content: resultText }
    const messageSeq = store.appendMessage(taskId, { role: 'assistant', content: [message] })
    store.appendMessage(taskId, { role: 'user', content: [result] })
    store.insertToolCall(
      sampleCall(id, {
        taskId,
        seq,
        messageSeq,
        action: sampleAction(),
        resultText,
        startedAt: at,
        endedAt: at,
      }),
    )
    store.appendEvent(taskId, 'tool.proposed', { toolCallId: id, tool: 'files_read', input: {} })
    store.appendEvent(taskId, 'tool.started', { ...step, foreground: false })
    store.appendEvent(taskId, 'tool.finished', {
      ...step,
      state: 'succeeded',
      error: null,
      verification: null,
    })
    const cost = { at, taskId, agentId: DEFAULT_AGENT_ID, category: 'model', amountUsd: 0.01, detail: {} }
    store.addUsage({ id: `use_${taskId}_${seq}`, ...cost })
  }
  const decision = { state: 'approved', requestedAt: at, expiresAt: at, decidedAt: at } as const
  store.insertApproval(
    sampleApproval({ id: `apr_${taskId}`, taskId, toolCallId: `call_${taskId}_1`, ...decision }),
  )
}

/** What each time that a schedule fell due left: of the tasks from this number on, one for each run. */
export function fillRuns(store: SqliteStore, scheduleId: string, at: string, firstTask: number): void {
  for (let index = 0; index < RUNS; index++)
    store.insertScheduleRun({
      id: `run_${scheduleId}_${index}`,
      scheduleId,
      decidedAt: at,
      scheduledFor: at,
      outcome: 'started',
      taskId: storedId('task', firstTask + index),
      missedCount: 0,
      detail: 'Started on time.',
    })
}

/** What agents noted down, and what Velmora knows of how the user works. */
export function fillKnowledge(store: SqliteStore, at: string): void {
  for (let index = 0; index < MEMORIES; index++) {
    const text = `Customer ${index} wants invoices as PDF, by the 5th of the month.`
    store.insertMemory({
      id: storedId('mem', index),
      agentId: null,
      text,
      sourceTaskId: storedId('task', index),
      createdAt: at,
    })
  }
  for (let index = 0; index < FACTS; index++) {
    store.upsertProfileFact({
      id: storedId('fact', index),
      topic: 'repeats',
      text: `Sends report ${index} on Fridays.`,
      provenance: 'user_confirmed',
      createdAt: at,
      updatedAt: at,
    })
  }
}
