import { EARLIER_TOOL } from '../conversation/tellConversation.ts'
import type { CitedEvidence, CompleteControl } from '../tools/builtin/task/taskControl.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { CompletionResult, CriterionEvidence, Verification } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'

/** Tools whose success shows nothing about the world. */
export const NOT_OBSERVING = ['task_complete', 'task_note', 'task_ask_user', EARLIER_TOOL, 'wait']

/** Grades the agent's claim to be done against what the task's recorded calls really show. */
export function evaluateCompletion(
  control: Pick<CompleteControl, 'outcome' | 'summary' | 'evidence'>,
  successCriteria: readonly string[],
  calls: readonly ToolCall[],
): CompletionResult {
  const criteria = successCriteria.length ? successCriteria : control.evidence.map(cited => cited.criterion)
  const partners = pair(criteria, control.evidence)
  const callsById = new Map(calls.map(call => [call.id, call]))
  const evidence = criteria.map((criterion, index) => judge(criterion, partners[index], callsById))
  return { summary: control.summary, verification: grade(control.outcome, evidence), evidence }
}

/** Why a cited call is no evidence, or nothing when it is. */
export function evidenceProblem(call: ToolCall | undefined): string | undefined {
  if (!call) return 'cited call does not exist in this task'
  const { id, tool, state, verification } = call
  if (state !== 'succeeded') return `cited call ${id} did not succeed (${state})`
  if (NOT_OBSERVING.includes(tool)) return `cited call ${id} (${tool}) is not an observation`
  if (verification?.passed) return undefined
  if (tool === DELEGATE_TOOL) return `cited call ${id} (${tool}) returned a result that was not verified`
  if (call.action?.class === 'observe') return undefined
  return `cited call ${id} (${tool}) changed something but has no passed verification; cite an observation that checks the result`
}

/**
 * Gives each criterion its cited evidence, or nothing. Each way to match is tried on every criterion before the
 * next, looser one, so that a loose match never takes what matches another criterion exactly.
 */
function pair(
  criteria: readonly string[],
  evidence: readonly CitedEvidence[],
): readonly (CitedEvidence | undefined)[] {
  const wanted = criteria.map(normalForm)
  const cited = evidence.map(each => normalForm(each.criterion))
  const partners: (CitedEvidence | undefined)[] = criteria.map(() => undefined)
  const unused = new Set(evidence.keys())
  const pairWhere = (matches: (criterion: string, text: string, sameIndex: boolean) => boolean) => {
    for (const [index, criterion] of wanted.entries()) {
      if (partners[index]) continue
      const found = [...unused].find(at => matches(criterion, cited[at] ?? '', at === index))
      if (found === undefined) continue
      partners[index] = evidence[found]
      unused.delete(found)
    }
  }
  pairWhere((criterion, text) => criterion === text)
  pairWhere((criterion, text) => criterion.includes(text) || text.includes(criterion))
  pairWhere((_criterion, _text, sameIndex) => sameIndex)
  return partners
}

function judge(
  criterion: string,
  cited: CitedEvidence | undefined,
  calls: ReadonlyMap<string, ToolCall>,
): CriterionEvidence {
  const toolCallIds = cited?.call_ids ?? []
  const problems = toolCallIds.map(id => evidenceProblem(calls.get(id)))
  const judged = { criterion, toolCallIds, explanation: cited?.explanation ?? '' }
  if (problems.includes(undefined)) return { ...judged, accepted: true }
  let rejectionReason = problems.join('; ')
  if (!cited) rejectionReason = 'no evidence was cited for this criterion'
  else if (problems.length === 0) rejectionReason = 'no call ids were cited'
  return { ...judged, accepted: false, rejectionReason }
}

function grade(outcome: CompleteControl['outcome'], evidence: readonly CriterionEvidence[]): Verification {
  if (outcome === 'could_not_complete') return 'failed'
  const accepted = evidence.filter(each => each.accepted).length
  if (accepted === 0) return 'unverified'
  return accepted === evidence.length ? 'verified' : 'partially_verified'
}

function normalForm(text: string): string {
  return text.toLowerCase().replace(/\s+/g, ' ').trim()
}
