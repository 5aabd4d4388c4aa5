import type { KnownEntry } from '../session/Entries.ts'
import { carriedBy } from '../trial/carriedBy.ts'
import type { SentRequest } from '../trial/SentRequest.ts'
import type { Details } from './detail.ts'
import { EARLIER, linesOf, withReplaced } from './earlierEntries.ts'
import { amountIn } from './sums.ts'

/**
 * A card without what the user has refused on another part of the page, and what goes out now doesn't hold: the page would have
 * sent it in the same words as before.
 */
export function withoutKeptBack(
  card: Details,
  entries: readonly KnownEntry[],
  requests: readonly SentRequest[],
): Details {
  // Of a long one, only the beginning and the end are known.
  if (requests.length === 0 || requests.some(({ rest }) => rest)) return card
  const sent = new Set(requests.flatMap(request => carriedBy(request, entries)).map(({ value }) => value))
  // Many a program counts in cents.
  const isCounted = ({ value }: KnownEntry) =>
    amountIn(value) !== null && requests.some(({ body }) => body.includes(value.replace(/\D/g, '')))
  const isEmpty = requests.every(({ url, body }) => body === '' && !url.includes('?'))
  // Who reads it on a later card and agrees to that hasn't asked for it. Of a tick or a choice, no request tells whether it goes
  // along, unless that says nothing at all.
  const isKeptBack = ({ answer, refusedAt, isChoice, box }: KnownEntry) =>
    refusedAt !== undefined || (answer === 'no' && (isEmpty || !(isChoice || box)))
  const keptBack = entries.filter(entry => isKeptBack(entry) && !sent.has(entry.value) && !isCounted(entry))
  // A field without a name is called by what stands around it.
  const unnamed = keptBack.filter(({ label, isChoice, box }) => !label && !isChoice && !box)
  const lines = [...linesOf(keptBack), ...unnamed.map(entry => `: ${withReplaced(entry)}`)]
  return card.flatMap(each => {
    const value = each.label === EARLIER ? lines.reduce(withoutLine, each.value) : each.value
    return value ? [{ ...each, value }] : []
  })
}

/** Before it, the line may name the thing that it was entered for. */
function withoutLine(text: string, line: string): string {
  const at = `${text}\n`.indexOf(`${line}\n`)
  if (at < 0) return text
  const start = text.slice(0, at).lastIndexOf('\n') + 1
  return (text.slice(0, start) + text.slice(at + line.length + 1)).trimEnd()
}
