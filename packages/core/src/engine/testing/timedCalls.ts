import { performance } from 'node:perf_hooks'
import type { TranscriptView } from '../../agent/transcript.ts'
import { testTool } from '../../testing/testTools.ts'
import { call, finish, openEngine } from './openEngine.ts'

const CALLS = 1_000

/** A program that prints how long each turn of one task took, in milliseconds. */
// Node.js goes on compiling the engine for some thousand calls.
for (let warming = 0; warming < 5; warming++) await timeTurns()
process.stdout.write(JSON.stringify(await timeTurns()))

async function timeTurns(): Promise<number[]> {
  const turns: number[] = []
  let last = 0
  const script = (view: TranscriptView, step: number) => {
    const now = performance.now()
    if (step > 0) turns.push(now - last)
    last = now
    return step < CALLS ? call('tool_0', { step }) : finish('Done.')(view)
  }
  const tools = Array.from({ length: 30 }, (_, i) =>
    testTool(`tool_${i}`, {
      description: 'Reads or changes something on this computer and tells what it found. '.repeat(6),
      inputSchema: { type: 'object', properties: { step: { type: 'number', description: 'Which step.' } } },
    }),
  )
  const { engine, store, close } = await openEngine({ script, tools })
  const budget = { maxCostUsd: 1, maxSteps: CALLS + 10, maxDurationMs: 600_000 }
  const { id } = engine.createTask({ intent: 'Call tools', budget })
  await engine.idle()
  const task = store.getTask(id)
  await close()
  if (task?.state !== 'completed') throw new Error(`The task did not complete: ${task?.stateReason}`)
  return turns
}
