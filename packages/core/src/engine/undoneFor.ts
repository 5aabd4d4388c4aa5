import { undoneSteps } from '../completion/undoneSteps.ts'
import { approvalLine } from '../news/approvalLine.ts'
import type { Task } from '../types/task.ts'
import type { UndoneStep } from '../types/taskCause.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { rejected } from './calls/callEndings.ts'
import type { EngineContext } from './EngineContext.ts'
import { subtreeCalls } from './family.ts'

/** What was to be changed for a task, and wasn't. One that may only look has nothing to miss. */
export function undoneFor(engine: EngineContext, { id, autonomy }: Task): readonly UndoneStep[] {
  if (autonomy === 'suggest') return []
  const calls = subtreeCalls(engine, id).toSorted((a, b) => (a.endedAt ?? '').localeCompare(b.endedAt ?? ''))
  return undoneSteps(
    withLaterWords(engine, id, calls),
    name => engine.registry.resolve(name)?.tool,
    // Of a script, the user has read what the agent said.
    ({ approvalId, action }) => {
      const approval = approvalId === null ? null : engine.store.getApproval(approvalId)
      return approval ? approvalLine(approval) : action?.summary
    },
  )
}

/**
 * Many say in a message what they want instead of a step, or answer a question about it, and give no reason with their "no".
 * What they write once the agent has gone on with something else is no longer about that step.
 */
function withLaterWords(engine: EngineContext, id: string, calls: readonly ToolCall[]): readonly ToolCall[] {
  if (!calls.some(({ state }) => state === 'rejected')) return calls
  const known = new Map(calls.map(call => [call.id, call]))
  const corrected = new Set<ToolCall>()
  let turnedDown: readonly ToolCall[] = []
  for (const event of engine.store.listFamilyEvents(id, WORDS_AND_STEPS)) {
    const call = 'toolCallId' in event.data ? known.get(event.data.toolCallId) : undefined
    if (event.kind === 'approval.requested') {
      if (call?.state === 'rejected') turnedDown = [...turnedDown, call]
    } else if (event.kind !== 'tool.started') {
      for (const each of turnedDown) corrected.add(each)
    } else if (call && hasChanged(engine, call)) {
      // Steps that were proposed together are decided about one after another.
      turnedDown = turnedDown.filter(
        ({ taskId, messageSeq }) => taskId === call.taskId && messageSeq >= call.messageSeq,
      )
    }
  }
  return calls.map(call => (corrected.has(call) ? { ...call, resultText: rejected('…').body } : call))
}

const WORDS_AND_STEPS = [
  'approval.requested',
  'tool.started',
  'clarification.answered',
  'user.message',
] as const

/** Whether a step did something that the user may have wanted for itself, and not only on the way to it. */
function hasChanged({ registry }: EngineContext, { tool, state, action }: ToolCall): boolean {
  const isDone = state === 'succeeded' || state === 'uncertain'
  const isOnTheWay = ['observe', 'navigate', 'input'].includes(action?.class ?? 'observe')
  return isDone && !isOnTheWay && registry.resolve(tool)?.tool.readOnly === false
}
