import type { SentRequest } from '../trial/SentRequest.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { commandsToldIn } from './isHarmlessWork.ts'
import { addressOf, wordsOf } from './linkAddress.ts'
import { sayingOf } from './toldCommands.ts'

/** Whether what a page sends calls itself something that changes what the site has: "setObject", "/notes/save". */
export function saysItWrites(request: SentRequest): boolean {
  if (request.kind === 'message')
    return commandsToldIn(request).some(words => words.some(word => mayWrite(word) || ACTS.test(word)))
  return sayingOf(request).writing.length > 0
}

/** Passes on what was pressed, whatever that does: "widget-action". */
const ACTS = /^(?:actions?|commands?|controls?|press|clicks?|buttons?)$/

/** Whether it is sent to where a site has several things, as one more of them: "/api/payments". */
export function addsToList({ method, url }: SentRequest): boolean {
  const end = addressOf(url).path.at(-1) ?? ''
  return method === 'POST' && /[^su]s$/.test(wordsOf(end).at(-1) ?? '')
}

/** Whether what a page sends only keeps a step of a form until the last one sends all: "/checkout/address". */
export function isStep({ url }: SentRequest): boolean {
  return addressOf(url)
    .path.flatMap(wordsOf)
    .some(word => STEP.test(word))
}

const STEP =
  /^(?:steps?|wizards?|checkouts?|cart|basket|drafts?|flows?|stages?|sessions?|setup|onboarding|quotes?|previews?)$/
