import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import { givenTo } from '../conversation/readEarlier.ts'
import type { ConversationPart } from '../conversation/records.ts'
import { EARLIER_TOOL } from '../conversation/tellConversation.ts'
import { fence, givenIn, truncate } from '../tools/resultText.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'

/** Enough for what became of some eighty files. */
const MAX_CHARS = 8_000
const MAX_INPUT_CHARS = 4_000
const LEAST_USEFUL_CHARS = 200

/**
 * What the last steps that changed something did, for a task that goes on with the conversation: to take a change back,
 * the agent has to know how it was before.
 */
export function earlierSteps(
  engine: EngineContext,
  parts: readonly ConversationPart[],
  most: number,
): string | undefined {
  const { store, redactor } = engine
  let room = Math.min(most, MAX_CHARS)
  const tell = (call: ToolCall, number: string): string => {
    const text = textOf(redactor.redactValue(call, 'model'), number, room)
    room -= text.length
    return text
  }
  const numbers = numbersOf(parts)
  const steps: { readonly call: ToolCall; readonly texts: string[] }[] = []
  for (const [id, { number, changes }] of [...numbers].reverse()) {
    if (room < LEAST_USEFUL_CHARS) break
    const call = changes ? store.getToolCall(id) : null
    if (call?.startedAt) steps.push({ call, texts: [tell(call, number)] })
  }
  if (steps.length === 0) return undefined
  // A script that renames files may say nothing, and the old names stand only in the list before it.
  const seen = new Set<string>()
  for (const { call, texts } of steps) {
    const look = room < LEAST_USEFUL_CHARS ? undefined : store.lookBefore(call, NOT_OBSERVING)
    if (!look || seen.has(look.id)) continue
    seen.add(look.id)
    texts.unshift(tell(look, numbers.get(look.id)?.number ?? ''))
  }
  const inOrder = steps.reverse().flatMap(({ texts }) => texts)
  // Results hold what others wrote, and so may what a tool was given.
  const quoted = fence('earlier steps', inOrder.join('\n\n'))
  return `What the last steps in this conversation that changed something were given, and what came of them, by their numbers. Where something is left out, read it with ${EARLIER_TOOL} before you take a change back:\n${quoted}`
}

/** By the id of the call, in order. */
function numbersOf(
  parts: readonly ConversationPart[],
): ReadonlyMap<string, { readonly number: string; readonly changes: boolean }> {
  return new Map(
    parts.flatMap(({ steps }, part) =>
      steps.map(({ toolCallId, changes }, step) => [
        toolCallId,
        { number: `${part + 1}.${step + 1}`, changes },
      ]),
    ),
  )
}

function textOf(call: ToolCall, number: string, room: number): string {
  const head = `${number} (${call.state}): ${truncate(givenTo(call), Math.min(MAX_INPUT_CHARS, room / 2))}`
  return `${head}\n${truncate(givenIn(call.resultText ?? ''), Math.max(room - head.length, 0))}`
}
