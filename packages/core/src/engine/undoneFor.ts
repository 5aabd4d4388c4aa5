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

/** Many say in a message what they want instead of a step, or answer a question about it, and give no reason with their "no". */
function withLaterWords(engine: EngineContext, id: string, calls: readonly ToolCall[]): readonly ToolCall[] {
  if (!calls.some(({ state }) => state === 'rejected')) return calls
  const events = engine.store.listFamilyEvents(id, [
    'approval.requested',
    'clarification.answered',
    'user.message',
  ])
  const lastWord = events.findLastIndex(({ kind }) => kind !== 'approval.requested')
  const early = new Set(
    events
      .slice(0, Math.max(lastWord, 0))
      .flatMap(event => (event.kind === 'approval.requested' ? event.data.toolCallId : [])),
  )
  return calls.map(call =>
    call.state === 'rejected' && early.has(call.id) ? { ...call, resultText: rejected('…').body } : call,
  )
}
