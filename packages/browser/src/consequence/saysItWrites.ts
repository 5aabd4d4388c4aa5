import type { SentRequest } from '../trial/SentRequest.ts'
import { mayWrite } from './isHarmlessCommand.ts'
import { commandsOf } from './isHarmlessMessage.ts'
import { addressOf, isId, wordsOf } from './linkAddress.ts'
import { sayingOf } from './toldCommands.ts'

/** Whether what a page sends calls itself something that changes what the site has: "setObject", "/notes/save". */
export function saysItWrites(request: SentRequest): boolean {
  if (request.kind === 'message')
    return commandsOf(request.body).some(words => isWriting(words) || words.some(word => ACTS.test(word)))
  const { end, commands } = sayingOf(request)
  return [end, ...commands].some(isWriting)
}

/** Passes on what was pressed, whatever that does: "widget-action". */
const ACTS = /^(?:actions?|commands?|controls?|press|clicks?|buttons?)$/

/**
 * Whether a site has something else after it, whatever the press is called: another state, as "PUT /doors/7" sets, or one more
 * key, booking or plan to pay for.
 */
export function putsThing({ method, url, body }: SentRequest): boolean {
  const { path, parameters } = addressOf(url)
  const end = path.findLast(part => !isId(part)) ?? ''
  const isChange = /^(?:PUT|PATCH|DELETE)$/.test(method) || MUTATION.test(body)
  return isChange || (parameters.length === 0 && BINDING.test(end))
}

/** In GraphQL. */
const MUTATION = /"query"\s*:\s*"(?:\s|\\n)*mutation\b/

const BINDING =
  /^(?:(?:api[-_]?)?keys|(?:access[-_]?)?tokens|subscriptions?|payments?|orders|bookings|reservations)$/i

/** Whether it is sent to where a site has several things, as one more of them: "/api/payments". */
export function addsThing({ method, url }: SentRequest): boolean {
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

function isWriting(words: readonly string[]): boolean {
  return words.some(mayWrite)
}
