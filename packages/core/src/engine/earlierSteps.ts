import type { SqliteStore } from '../store/SqliteStore.ts'
import { fence, givenIn, truncate } from '../tools/resultText.ts'
import type { ActionClass } from '../types/action.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'

/** Enough for what became of some eighty files. */
const MAX_CHARS = 8_000
const MAX_INPUT_CHARS = 4_000
const LEAST_USEFUL_CHARS = 200

const CHANGES_NOTHING: readonly ActionClass[] = ['observe', 'navigate']

/**
 * What the last steps that changed something did, for a task that goes on with the conversation: to take a change back,
 * the agent has to know how it was before.
 */
export function earlierSteps(engine: EngineContext, follows: string | undefined): string | undefined {
  const steps: string[] = []
  let room = MAX_CHARS
  for (const call of lastChanges(engine.store, follows)) {
    const step = textOf(engine, call, room)
    steps.unshift(step)
    room -= step.length
    if (room < LEAST_USEFUL_CHARS) break
  }
  if (steps.length === 0) return undefined
  // Results hold what others wrote, and so may what a tool was given.
  const quoted = fence('earlier steps', steps.join('\n\n'))
  return `What the last steps in this conversation that changed something were given, and what came of them:\n${quoted}`
}

/** From the newest, through the whole conversation and with what was delegated. */
function* lastChanges(store: SqliteStore, follows: string | undefined): Generator<ToolCall> {
  const earlier = follows === undefined ? null : store.getTask(follows)
  if (!earlier) return
  yield* callsOf(store, earlier.id)
    .filter(({ action, startedAt }) => action && startedAt && !CHANGES_NOTHING.includes(action.class))
    .sort((a, b) => ((a.startedAt ?? '') < (b.startedAt ?? '') ? 1 : -1))
  yield* lastChanges(store, earlier.follows)
}

function callsOf(store: SqliteStore, taskId: string): readonly ToolCall[] {
  const delegated = store.listTaskSummaries({ parentId: taskId })
  return [...store.listToolCalls(taskId), ...delegated.flatMap(({ id }) => callsOf(store, id))]
}

function textOf({ redactor }: EngineContext, call: ToolCall, room: number): string {
  const { action, tool, input, state, resultText } = call
  // What a step enters as a password is nobody's to read again.
  const given =
    action?.class === 'credential' ? action.summary : JSON.stringify(redactor.redactValue(input, 'model'))
  const head = `${tool} (${state}): ${truncate(given, Math.min(MAX_INPUT_CHARS, room / 2))}`
  return `${head}\n${truncate(givenIn(resultText ?? ''), Math.max(room - head.length, 0))}`
}
