import { type ActionClass, factIn, isRecord, type PolicyDecision, type ToolCall } from '@velmora/core/types'

/*
 * What the engine and the tools say about a step is written for the agent. The user reads what it means for them, or
 * nothing where it means nothing.
 */

/** What needs no question where the agent may work. */
const UNASKED: Partial<Record<ActionClass, string>> = {
  observe: 'looking needs no question where Velmora may look.',
  navigate: 'opening it needs no question where Velmora may look.',
  input: 'typing and clicking need no question where nothing follows from them.',
}

/** Why a step was denied, or could be done without a question. */
export function permissionWords({ effect, cause, reason }: PolicyDecision): string | null {
  switch (cause?.kind) {
    case 'automation_off':
      return 'Automation was off.'
    case 'only_plan':
      return 'This task only makes a plan.'
    case 'tool_not_granted':
      return 'This agent may not do that.'
    case 'kept_back':
      return 'You said no to this text going there.'
    case 'outside_grants':
      return `This agent may not use ${cause.targets.map(({ value }) => `"${value}"`).join(', ')}.`
    case 'class':
      return effect === 'allow' ? (UNASKED[cause.class] ?? reason) : reason
    default:
      return reason
  }
}

/** What a step did, without the references by which the agent finds what has no name on a page. Quoted text stays. */
export function summaryWords(summary: string): string {
  return summary.replace(/"[^"]*"|\b(?:f\d+)?e\d+ (?=\(no label\))/g, part =>
    part.startsWith('"') ? part : '',
  )
}

/** What a page said once the user had agreed to a step there: it may not have taken what was sent. */
export function pageWords({ state, resultData }: Pick<ToolCall, 'state' | 'resultData'>): string | null {
  const said = state === 'succeeded' && isRecord(resultData) ? resultData.said : undefined
  return typeof said === 'string' ? `The page then said: “${said.replaceAll('\n', ' · ')}”` : null
}

/** What went wrong, as the user reads it. */
export function errorWords(
  call: Pick<ToolCall, 'error' | 'errorIsCode'> & Partial<Pick<ToolCall, 'advice'>>,
): string | null {
  if (!call.error || call.errorIsCode) return null
  return (call.advice === undefined ? firstSentence(call.error) : factIn(call)) || null
}

/** Records of earlier versions don't tell the advice to the agent apart. It followed the first sentence, or a semicolon. */
function firstSentence(error: string): string {
  const [sentence] = /^(?:"[^"]*"|[^"])+?[.!?](?=\s|$)/s.exec(error) ?? [error]
  return sentence.replace(/; [^";]*\b[a-z]+_[a-z_]+\b[^";]*$/, '.')
}
