import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { fence, givenIn, truncate } from '../tools/resultText.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'

/** Enough for what became of some eighty files. */
const MAX_CHARS = 8_000
const MAX_INPUT_CHARS = 4_000
const LEAST_USEFUL_CHARS = 200
/** What was said before these has long left the conversation. */
const MAX_TASKS = 20

/**
 * What the last steps that changed something did, for a task that goes on with the conversation: to take a change back,
 * the agent has to know how it was before.
 */
export function earlierSteps(engine: EngineContext, follows: string | undefined): string | undefined {
  const steps: { readonly call: ToolCall; readonly texts: string[] }[] = []
  let room = MAX_CHARS
  const tell = (call: ToolCall): string => {
    const text = textOf(engine, call, room)
    room -= text.length
    return text
  }
  for (const call of lastChanges(engine.store, follows)) {
    steps.push({ call, texts: [tell(call)] })
    if (room < LEAST_USEFUL_CHARS) break
  }
  if (steps.length === 0) return undefined
  // A script that renames files may say nothing, and the old names stand only in the list before it.
  const seen = new Set<string>()
  for (const { call, texts } of steps) {
    const look = room < LEAST_USEFUL_CHARS ? undefined : engine.store.lookBefore(call, NOT_OBSERVING)
    if (!look || seen.has(look.id)) continue
    seen.add(look.id)
    texts.unshift(tell(look))
  }
  const inOrder = steps.reverse().flatMap(({ texts }) => texts)
  // Results hold what others wrote, and so may what a tool was given.
  const quoted = fence('earlier steps', inOrder.join('\n\n'))
  return `What the last steps in this conversation that changed something were given, and what came of them:\n${quoted}`
}

/** From the newest, through the conversation and with what was delegated. */
function* lastChanges(
  store: SqliteStore,
  follows: string | undefined,
  tasksLeft = MAX_TASKS,
): Generator<ToolCall> {
  const earlier = follows === undefined || tasksLeft === 0 ? null : store.getTask(follows)
  if (!earlier) return
  yield* store.lastChanges(earlier.rootId, MAX_CHARS / LEAST_USEFUL_CHARS)
  yield* lastChanges(store, earlier.follows, tasksLeft - 1)
}

function textOf({ redactor }: EngineContext, call: ToolCall, room: number): string {
  const { action, tool, input, state, resultText } = call
  // What a step enters as a password is nobody's to read again.
  const given =
    action?.class === 'credential' ? action.summary : JSON.stringify(redactor.redactValue(input, 'model'))
  const head = `${tool} (${state}): ${truncate(given, Math.min(MAX_INPUT_CHARS, room / 2))}`
  return `${head}\n${truncate(givenIn(resultText ?? ''), Math.max(room - head.length, 0))}`
}
