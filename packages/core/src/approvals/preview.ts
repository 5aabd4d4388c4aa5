import { plainDetail, plainLine, plainTarget, type Redactor } from '@velmora/ground'
import type { Json } from '@velmora/ground/json'
import { whatItLetsGo } from '../leaving/asksBefore.ts'
import type { PolicyDecision } from '../policy/rules.ts'
import type { Action } from '../types/action.ts'
import type { ApprovalDetail } from '../types/approval.ts'
import { wholeTargets } from './wholeTargets.ts'

const MAX_VALUE_CHARS = 2_000
const REASON_START = 'Why Velmora is asking: '
const MAYBE_DONE =
  'Note: an earlier attempt at this exact action was interrupted and may already have happened. Approve only if you have checked that it did not.'

interface Asked {
  readonly action: Action
  readonly call: { readonly input: Json }
  readonly decision: PolicyDecision
}

/** The text that the user decides on. */
export function previewFor(
  { action, call, decision }: Asked,
  redactor: Redactor,
  maybeDone: boolean,
  details: readonly ApprovalDetail[] = [],
): string {
  const told = redactor.redactValue(details, 'decider')
  const targets = wholeTargets(action, redactor.redactValue(call.input, 'decider'), told)
  const leaving = [action, ...details].flatMap(({ leaves }) => leaves ?? [])
  return [
    redactor.redact(action.summary, 'decider'),
    ...redactor
      .redactValue(targets, 'decider')
      .map(target => `${target.kind}: ${beginningOf(plainTarget(target).value)}`),
    ...told.map(plainDetail).map(({ label, value }) => `${label}: ${beginningOf(value)}`),
    REASON_START + decision.reason,
    ...whatItLetsGo(leaving).map(sentence => redactor.redact(`Note: ${plainLine(sentence)}`, 'decider')),
    ...(maybeDone ? [MAYBE_DONE] : []),
  ].join('\n')
}

/** Why Velmora asks, and the notes that stand below it, one a line. */
export function reasonsIn(preview: string): { readonly reason: string; readonly notes: readonly string[] } {
  const start = preview.lastIndexOf(`\n${REASON_START}`)
  const [reason = '', ...notes] = start < 0 ? [] : preview.slice(start + 1 + REASON_START.length).split('\n')
  return { reason, notes }
}

function beginningOf(text: string): string {
  const missing = text.length - MAX_VALUE_CHARS
  return missing > 0 ? `${text.slice(0, MAX_VALUE_CHARS)}…[${missing} more characters]` : text
}
