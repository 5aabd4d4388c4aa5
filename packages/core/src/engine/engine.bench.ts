import { performance } from 'node:perf_hooks'
import { median, type Report } from '../../../../test/support/benchmark.ts'
import type { TranscriptView } from '../agent/transcript.ts'
import { testTool } from '../testing/testTools.ts'
import { call, finish, openEngine } from './testing/openEngine.ts'

/** The engine's own cost of one tool call: a whole turn of a model that answers at once and a tool that does nothing. */
export default async function bench(report: Report): Promise<void> {
  // The first task only warms the program up.
  await turnsOf(500)
  const turns = await turnsOf(1_000)
  const early = median(turns.slice(50, 150))
  const late = median(turns.slice(-100))
  report({ name: 'One tool call, 30 tools offered', value: ms(median(turns)), against: 'at most 0.3 ms' })
  report({
    name: 'The 1,000th call of a task against its 100th',
    value: `${(late / early).toFixed(2)} ×`,
    against: `at most 2 × (${ms(late)} and ${ms(early)})`,
  })
}

/** How long each turn of one task took, in milliseconds. */
async function turnsOf(calls: number): Promise<number[]> {
  const turns: number[] = []
  let last = 0
  const script = (view: TranscriptView, step: number) => {
    const now = performance.now()
    if (step > 0) turns.push(now - last)
    last = now
    return step < calls ? call('tool_0', { step }) : finish('Done.')(view)
  }
  const tools = Array.from({ length: 30 }, (_, i) =>
    testTool(`tool_${i}`, {
      description: 'Reads or changes something on this computer and tells what it found. '.repeat(6),
      inputSchema: { type: 'object', properties: { step: { type: 'number', description: 'Which step.' } } },
    }),
  )
  const { engine, store, close } = await openEngine({ script, tools })
  const budget = { maxCostUsd: 1, maxSteps: calls + 10, maxDurationMs: 600_000 }
  const { id } = engine.createTask({ intent: 'Call tools', budget })
  await engine.idle()
  const task = store.getTask(id)
  await close()
  if (task?.state !== 'completed') throw new Error(`The task did not complete: ${task?.stateReason}`)
  return turns
}

function ms(value: number): string {
  return `${value.toFixed(2)} ms`
}
