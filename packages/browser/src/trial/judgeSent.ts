import { addressSent, whyAsked } from '@velmora/core/tools'
import { deedsOf } from '../consequence/commands.ts'
import { judgeRequest } from '../consequence/judgeRequest.ts'
import { isToken, withoutToken, wordsOf } from '../consequence/linkAddress.ts'
import { type ConsequenceVerdict, HARMLESS, isAnnounced, REASONS } from '../consequence/verdict.ts'
import { hostnameOf, isSameOwner, siteOf } from '../session/addresses.ts'
import type { Press, Trust } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

/** What something that a page sends is likely to cause, if it sends that for this press. */
export function judgeSent(
  { trust, page, carries, links, tells, isFilling = false, isText = false, typed = [] }: Press,
  request: SentRequest,
  {
    isTyped,
    entered,
    isAsked,
  }: { readonly isTyped: boolean; readonly entered: readonly string[]; readonly isAsked: boolean },
): ConsequenceVerdict {
  const { kind, url, to = '', body, rest = '', isPlain } = request
  const own = page.kind === 'page' ? page.url : ''
  const isElsewhere = kind === 'document' && own !== '' && siteOf(own) !== siteOf(url)
  const followed = request.method === 'GET' ? links?.get(url) : undefined
  const shown = followsLink(request, links) ? { ...request, url: withoutToken(url) } : request
  // The user has agreed to follow the link, or nothing is told by it.
  const isKnown = isPlain || (followed !== undefined && trust === 'agreed')
  const verdict = isKnown
    ? HARMLESS
    : (followed ?? judgeRequest(shown, page, { isFilling, isText, isTyped, entered, tells }))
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

/** Whether a page's code asks for what a harmless link leads to, and adds only how it wants that, and by what its site knows it. */
function followsLink({ method, url }: SentRequest, links: Press['links']): boolean {
  const asked = URL.parse(url)
  const leadsThere = (link: string) => {
    const { origin, pathname, searchParams } = new URL(link)
    if (origin !== asked?.origin || pathname !== asked.pathname) return false
    const added = [...asked.searchParams].filter(([name, value]) => searchParams.get(name) !== value)
    const tells = (text: string) => wordsOf(text).some(word => deedsOf(word).some(({ cls }) => cls))
    return (
      [...searchParams.keys()].every(name => asked.searchParams.get(name) === searchParams.get(name)) &&
      !added.some(each => !isToken(each) && !/ajax|xhr/i.test(each[0]) && each.some(tells))
    )
  }
  return (
    method === 'GET' && [...(links ?? [])].some(([link, { cls }]) => cls === HARMLESS.cls && leadsThere(link))
  )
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
