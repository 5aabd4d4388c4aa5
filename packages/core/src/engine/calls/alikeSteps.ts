import { isDeepStrictEqual } from 'node:util'
import { digestOf } from '@velmora/ground'
import type { JsonRecord } from '@velmora/ground/json'
import type { AlikeStep } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'
import { uncertainTwin } from './askFirst.ts'
import { type Foreseen, foreseeCall } from './foreseeCall.ts'
import { type JudgedCall, judgeAhead } from './judgeCall.ts'

type Seen = Pick<Foreseen, 'foresight'>

/**
 * The later steps of a turn that the user can approve with the one that asks now: each can be undone, and the question
 * about it would say the same of another file.
 */
export async function alikeSteps(
  engine: EngineContext,
  first: JudgedCall,
  seen: Seen,
  runSignal: AbortSignal,
): Promise<readonly AlikeStep[]> {
  const { task, call } = first
  const approved = approvedAhead(engine, task.id)
  const own = stepFor(engine, first, seen)
  if (!own || isAmong(approved, own)) return []
  const later = engine.store
    .listTurnCalls(task.id, call.messageSeq)
    .filter(other => other.seq > call.seq && other.tool === call.tool)
  const found = await Promise.all(
    later.map(async other => {
      const judged = judgeAhead(engine, task, other)
      const ahead = 'error' in judged ? undefined : await foreseeCall(engine, judged, runSignal)
      if ('error' in judged || !ahead || !isDeepStrictEqual(detailsIn(ahead), detailsIn(seen))) return []
      return stepFor(engine, judged, ahead) ?? []
    }),
  )
  const values = new Set([own.value])
  return found
    .flat()
    .filter(step => !isAmong(approved, step) && !values.has(step.value) && values.add(step.value))
}

/** Whether the user has approved a step already, with an earlier one, or something else than it is by now. */
export function answeredAhead(
  engine: EngineContext,
  judged: JudgedCall,
  seen: Seen,
): 'approved' | 'changed' | undefined {
  const approved = approvedAhead(engine, judged.task.id)
  const step = stepFor(engine, judged, seen)
  if (step && isAmong(approved, step)) return 'approved'
  return approved.some(({ toolCallId }) => toolCallId === judged.call.id) ? 'changed' : undefined
}

/** Such an answer counts as long as its question could have been answered, and until the user turns something down. */
function approvedAhead(engine: EngineContext, taskId: string): readonly AlikeStep[] {
  const answers = engine.store.listApprovals({ taskId, states: ['approved', 'rejected'] })
  const isOver = (since: string | null) =>
    answers.some(({ state, decidedAt }) => state === 'rejected' && (decidedAt ?? '') >= (since ?? ''))
  return answers
    .filter(({ isForAlike, expiresAt }) => isForAlike && expiresAt > engine.nowIso())
    .flatMap(({ alike = [], decidedAt }) => (isOver(decidedAt) ? [] : alike))
}

function isAmong(steps: readonly AlikeStep[], step: AlikeStep): boolean {
  return steps.some(each => isDeepStrictEqual(each, step))
}

/** Nothing for a step that needs an answer of its own. */
function stepFor(engine: EngineContext, judged: JudgedCall, seen: Seen): AlikeStep | undefined {
  const { call, action, decision } = judged
  const { foresight } = seen
  if (!foresight.possible || !foresight.version || uncertainTwin(engine, judged)) return undefined
  // A rule of the user's may say more.
  const isUsual =
    decision.effect === 'ask' && ['class', 'outside_grants'].includes(decision.cause?.kind ?? '')
  const canBeUndone = foresight.action?.reversible ?? action.reversible
  if (!isUsual || !canBeUndone) return undefined
  return {
    toolCallId: call.id,
    digest: action.digest,
    value: action.targets.map(({ value }) => value).join(', '),
    version: digestOf([foresight.version, detailsIn(seen)]),
  }
}

function detailsIn({ foresight }: Seen): JsonRecord[] {
  const details = foresight.possible ? (foresight.details ?? []) : []
  return details.map(({ label, value }) => ({ label, value }))
}
