import { addressSent, whyAsked } from '@velmora/core/tools'
import { keepsLook } from '../consequence/arrangesPage.ts'
import { deedsOf } from '../consequence/commands.ts'
import { isCounting } from '../consequence/isCounting.ts'
import { judgeRequest } from '../consequence/judgeRequest.ts'
import { leadsToForm } from '../consequence/leadsToForm.ts'
import { withoutAdded, wordsOf } from '../consequence/linkAddress.ts'
import { saysItWaits } from '../consequence/saysItWaits.ts'
import { type ConsequenceVerdict, HARMLESS, isAnnounced, REASONS, UNSURE } from '../consequence/verdict.ts'
import { CLOSES } from '../consequence/words/index.ts'
import { hostnameOf, isSameOwner, siteOf } from '../session/addresses.ts'
import type { Press, Trust } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

/** What something that a page sends is likely to cause, if it sends that for this press. */
export function judgeSent(
  {
    trust,
    page,
    told,
    hasTicked = false,
    leaves: callsOff = false,
    carries,
    links,
    tells,
    declines = false,
    isFilling = false,
    isText = false,
    typed = [],
  }: Press,
  request: SentRequest,
  {
    isTyped,
    entered,
    isAsked,
  }: { readonly isTyped: boolean; readonly entered: readonly string[]; readonly isAsked: boolean },
): ConsequenceVerdict {
  const { method, kind, url, to = '', body, rest = '', isPlain } = request
  const own = page.kind === 'page' ? page.url : ''
  const isElsewhere = kind === 'document' && own !== '' && siteOf(own) !== siteOf(url)
  const followed = followedBy(request, links)
  const shown = isBesideLink(request, links) ? { ...request, url: withoutAdded(url) } : request
  // The user has agreed to follow the link, or nothing is told by it.
  const isKnown =
    isPlain ||
    (followed !== undefined && trust === 'agreed') ||
    (!isTyped &&
      !hasTicked &&
      told !== undefined &&
      (leadsToForm(told.name, request, page) ||
        ((callsOff || CLOSES(told.name)) && keepsLook(request, page)))) ||
    (told !== undefined && saysItWaits(told.name, declines, request))
  const likely = isKnown
    ? HARMLESS
    : (followed ??
      judgeRequest(shown, page, { isFilling, isText, isTyped, entered, tells, pressed: told?.name }))
  // "Change password" may open its form, but whatever it asks for may as well make up a new one. Nor does what a page gets tell
  // that it deletes nothing by that.
  const { cls, isOpen, isLastWord } = told?.announced ?? HARMLESS
  const isOpenChange = (isLastWord && method === 'GET') || (cls === 'security' && isOpen)
  const mayMakeUp = isOpenChange && !hasTicked && !isKnown && !followed && !isCounting(url, page)
  const verdict = mayMakeUp && likely === HARMLESS ? UNSURE : likely
  if (request.isWork) return verdict
  const isOnlyWritten = isFilling && verdict.reason === REASONS.unsure
  const sending = {
    to: hostnameOf(url || to || own) ?? '',
    text: `${url}\n${body}${rest}`,
    by: 'page',
    ...(isOnlyWritten && isAsked && { written: typed }),
  } as const
  const madeOn = hostnameOf(own) ?? undefined
  const address = isElsewhere ? carries?.({ ...addressSent(url), madeOn }) : undefined
  const leaves = address && !address.isAgreed ? address : carries?.(sending)
  if (leaves && !leaves.isAgreed) return { cls: 'communicate', reason: whyAsked(leaves).words, leaves }
  // Who wants a text to be written there isn't asked about each part of it.
  return leaves && isOnlyWritten ? HARMLESS : verdict
}

/** What following the link does whose address is asked for, perhaps by its page's code. */
export function followedBy(
  { method, url }: SentRequest,
  links: Press['links'],
): ConsequenceVerdict | undefined {
  if (!links || method !== 'GET' || !URL.canParse(url)) return undefined
  const asked = withoutAdded(url)
  return links.get(url) ?? [...links].find(([link]) => withoutAdded(link) === asked)?.[1]
}

/**
 * Whether a page fetches something more around what a harmless link leads to. Many a page then proves each time that it is the
 * site's own, which tells nothing of what it asks for.
 */
function isBesideLink({ method, url }: SentRequest, links: Press['links']): boolean {
  const isHarmless = links !== undefined && [...links.values()].every(({ cls }) => cls === HARMLESS.cls)
  if (method !== 'GET' || !isHarmless || !URL.canParse(url)) return false
  const words = wordsOf(withoutAdded(url).replace(/^\w+:\/\/[^/]*/, ''))
  return !words.some(word => deedsOf(word).some(({ cls }) => cls))
}

/** Who agrees to a step has read what it sends to the site of its page, but nothing of others that get it as well. */
export function allows(trust: Trust, verdict: ConsequenceVerdict, { page, told }: Press): boolean {
  if (verdict.leaves) {
    const own = page.kind === 'page' ? hostnameOf(page.url) : null
    return trust === 'agreed' && own !== null && isSameOwner(own, verdict.leaves.to)
  }
  if (trust === 'agreed' || verdict === HARMLESS) return true
  // Once the user has agreed to "Refund", so has what follows the cancelling of the order.
  const isTold = isAnnounced(verdict.cls) && verdict.cls === told?.announced.cls
  return trust === 'harmless' && (verdict.reason === REASONS.unsure || isTold)
}
