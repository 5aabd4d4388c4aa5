import type { ApprovalDetail } from '@velmora/core/types'
import { decoded } from '../session/addresses.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { BETWEEN } from '../session/rowText.ts'
import { carriedBy, givesValue, isShort, standsIn } from '../trial/carriedBy.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import { aside, type Details, detail } from './detail.ts'
import { EARLIER, linesOf, MIN_PART, MIN_TELLING } from './earlierEntries.ts'

/**
 * A card that shows at once what goes out now, also where that was entered in another part of the page. A button that saves may
 * first have the old thing deleted, and send the new one after that.
 */
export function withSentShown(
  card: Details,
  entries: readonly KnownEntry[],
  requests: readonly SentRequest[],
  isSaving = false,
): Details {
  const isAside = ({ label, folds }: ApprovalDetail) => label === EARLIER && folds === true
  const lines = card.filter(isAside).flatMap(({ value }) => value.split('\n'))
  const sent = entries.filter(entry => requests.some(request => isSentIn(request, entry)))
  const isYetToCome = isSaving && sent.length === 0 && !requests.some(request => holdsAny(request, card))
  const following = isYetToCome
    ? entries.filter(({ isForView, answer }) => !isForView && answer !== 'no')
    : []
  const own = linesOf([...sent, ...following]).flatMap(text => text.split('\n'))
  // A list without a name of its own is called by what stands above it.
  const isOwn = (line: string) =>
    own.some(each => line === each || [BETWEEN, ': '].some(sign => line.endsWith(sign + each))) ||
    entries.some(entry => requests.some(request => isSentFor(request, entry, line)))
  if (!lines.some(isOwn)) return card
  const others = card.filter(each => !isAside(each))
  const told = others.find(({ label }) => label === EARLIER)
  const shown = [...(told ? [told.value] : []), ...lines.filter(isOwn)]
  return [
    ...others.filter(each => !each.folds && each !== told),
    ...detail(EARLIER, shown.join('\n')),
    ...others.filter(({ folds }) => folds),
    ...aside(detail(EARLIER, lines.filter(line => !isOwn(line)).join('\n'))),
  ]
}

/** Whether a request may hold what a card tells of its form. */
function holdsAny(request: SentRequest, card: Details): boolean {
  const texts = card.flatMap(({ value }) => value.split('\n')).filter(({ length }) => length >= MIN_TELLING)
  const body = decoded(request.body).replaceAll('+', ' ')
  return Boolean(request.rest) || texts.some(text => body.includes(text))
}

/** Whether a request surely holds an entry. A short one may stand there by chance, unless what it took the place of is gone. */
function isSentIn(request: SentRequest, entry: KnownEntry): boolean {
  if (!isShort(entry)) return carriedBy(request, [entry]).length > 0
  const { value, before } = entry
  return Boolean(before) && !request.rest && givesValue(request, value) && !givesValue(request, before ?? '')
}

/** Whether a request gives an entry, however short, and names the thing that it was made for as its line does. */
function isSentFor(request: SentRequest, { value }: KnownEntry, line: string): boolean {
  const [thing = ''] = line.split(BETWEEN)
  const given = line.replace(/ \(instead of [^()]*\)$/, '')
  return (
    value !== '' &&
    thing.length >= MIN_PART &&
    given.endsWith(`: ${value}`) &&
    standsIn(request, thing) &&
    // "TRUE" may stand for true.
    [value, value.toLowerCase()].some(text => givesValue(request, text))
  )
}
