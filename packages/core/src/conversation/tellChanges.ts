import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { fence, givenIn, truncate } from '../tools/resultText.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { ConversationSources } from './readConversation.ts'
import { givenTo } from './readEarlier.ts'
import type { ConversationPart } from './records.ts'

/** For all steps of one part. The agent can read on in each. */
const MAX_CHARS = 4_000
const LEAST_USEFUL_CHARS = 200

/**
 * What the last steps of a part that changed something were given, and what came of them: to take a change back, the
 * agent has to know how it was before.
 */
export function tellChanges(
  { store, redactor }: ConversationSources & { readonly store: Pick<SqliteStore, 'lookBefore'> },
  { steps }: ConversationPart,
  part: number,
): string {
  let room = MAX_CHARS
  const tell = (call: ToolCall): string => {
    const number = steps.findIndex(({ toolCallId }) => toolCallId === call.id) + 1
    const text = textOf(redactor.redactValue(call, 'model'), `${part}.${number}`, room)
    room -= text.length
    return text
  }
  const changes: { readonly call: ToolCall; readonly texts: string[] }[] = []
  for (const { toolCallId } of steps.filter(step => step.changes).reverse()) {
    if (room < LEAST_USEFUL_CHARS) break
    const call = store.getToolCall(toolCallId)
    if (call?.startedAt) changes.push({ call, texts: [tell(call)] })
  }
  // A script that renames files may say nothing, and the old names stand only in the list before it.
  const seen = new Set<string>()
  for (const { call, texts } of changes) {
    const look = room < LEAST_USEFUL_CHARS ? undefined : store.lookBefore(call, NOT_OBSERVING)
    if (!look || seen.has(look.id)) continue
    seen.add(look.id)
    texts.unshift(tell(look))
  }
  const inOrder = changes.reverse().flatMap(({ texts }) => texts)
  // Results hold what others wrote, and so may what a tool was given.
  return inOrder.length > 0 ? fence('earlier steps', inOrder.join('\n\n')) : ''
}

function textOf(call: ToolCall, number: string, room: number): string {
  const head = `${number} (${call.state}): ${truncate(givenTo(call), room / 2)}`
  return `${head}\n${truncate(givenIn(call.resultText ?? ''), Math.max(room - head.length, 0))}`
}
