import type { ToolResult } from '@velmora/core/tools'
import { RUN_SCRIPT } from '../session/script.ts'
import { NOTHING, REST_A_MOMENT } from '../trial/gateScripts.ts'
import type { HeldStep } from '../trial/HeldStep.ts'
import type { PressedPage, Step } from './PressedPage.ts'
import { LOOK } from './readPage.ts'
import { gaveUp, refusedLate, SIGNED_IN_ANEW, sentInstead } from './stepResults.ts'

/** Sends what the user agreed to as it was, where the page no longer shows what it was for, or now wants something else. */
export async function sendInstead(
  { door, server, session }: PressedPage,
  held: HeldStep,
  { mapping, input, ctx: { signal } }: Step,
): Promise<ToolResult> {
  const { timeoutMs } = mapping
  // While it is open, its page sends nothing.
  if (session.modalState()?.dialog)
    await server.ask('browser_handle_dialog', { accept: false }, { signal, ...LOOK })
  const status = await door.sendInstead(held)
  if (status === undefined) {
    const isOther = door.takeOutlived(held.wanted)
    return gaveUp(isOther ? SIGNED_IN_ANEW : 'The page has changed', session.page(), held)
  }
  session.chain.askedAbout()
  await server.call(RUN_SCRIPT, { code: REST_A_MOMENT }, { signal, timeoutMs })
  if (status >= 400) return refusedLate(status, session.page())
  const answer = await server.call(RUN_SCRIPT, { code: NOTHING }, { signal, timeoutMs })
  return sentInstead(mapping.fromServerResult(answer, input))
}
