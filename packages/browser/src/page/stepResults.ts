import { advised, failure, type Problem, type ToolResult } from '@velmora/core/tools'
import { isRecord } from '@velmora/ground'
import type { PageState } from '../session/BrowserSession.ts'
import { pageData } from '../tools/results.ts'
import type { HeldStep } from '../trial/HeldStep.ts'
import type { ShownSince } from './shownSince.ts'

export const SIGNED_IN_ANEW = 'Somebody has signed in or out there'

export const ASKED_TO_SIGN_IN = advised(
  'The site answered this step by asking to sign in, so it may not have been done.',
  'Ask the user to sign in: your question offers them the page. Then see how things are before you repeat the step.',
)

export const notTaken = (status: number) =>
  advised(
    `The site answered this step with an error (HTTP ${status}), so it may not have been done.`,
    'See what the page says and how things are before you repeat it.',
  )

const SENT_INSTEAD =
  "This went out as the user had agreed. But the page had stopped waiting for them, so it can't show what became of it, and whatever it would have sent after that for the same step did not go out. Open it anew with browser_navigate to see how things are. Do not repeat what is done; if something is missing, do only that."

/** What was held for the user to decide on can't go out any more. */
export function gaveUp(change: string, page: PageState, held: HeldStep): ToolResult {
  if (held.hasSent) {
    const fact = `${change} since the page was last read, so only what the user had agreed to before was sent.`
    const next = 'Take a new snapshot to see how things are. Do not repeat the step.'
    return { ...failure(advised(fact, next), 'applied'), data: pageData(page) }
  }
  const fact = `${change} since the page was last read, so nothing was sent, though the page may show it as done.`
  const next = 'Open it anew with browser_navigate, then repeat the step if it still applies.'
  return { ...failure(advised(fact, next)), data: pageData(page) }
}

/** It went out after its page had given it up, and its site answered with an error. */
export function refusedLate(status: number, page: PageState): ToolResult {
  const fact = `The page gave this up before the user had decided. It was sent all the same, but its site did not accept it any more (HTTP ${status}).`
  const next = 'Open the page anew with browser_navigate to see how things are.'
  return { ...failure(advised(fact, next), status < 500 ? 'none' : 'unknown'), data: pageData(page) }
}

/** Told in Velmora's own words alone: beside the page's, the agent would have to take its advice for theirs. */
export function notDone({ data }: ToolResult, problem: Problem): ToolResult {
  return { ...failure(problem, 'unknown'), ...(data !== undefined && { data }) }
}

/** The agent can go on with it at once. The user reads its words below what they agreed to. */
export function withShown(result: ToolResult, { outline, words }: ShownSince, isAgreed: boolean): ToolResult {
  const shown = `### The page now shows this, with refs to use at once\n\`\`\`yaml\n${outline}\n\`\`\``
  const data = isAgreed && words && isRecord(result.data) ? { ...result.data, said: words } : result.data
  const content = outline ? [...result.content, { type: 'text' as const, text: shown }] : result.content
  return { ...result, content, ...(data && { data }) }
}

export function sentInstead(result: ToolResult): ToolResult {
  return { ...result, content: [{ type: 'text', text: SENT_INSTEAD }, ...result.content] }
}
