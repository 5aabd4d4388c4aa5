import { saysItWrites } from '../consequence/saysItWrites.ts'
import type { KnownEntry } from '../session/Entries.ts'
import { leadsOn } from '../session/PressChain.ts'
import { isUnsettled } from './EnteredHere.ts'
import type { Press, Trust } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

/** Whoever looks for something, or says what is to be shown, writes a word or two. */
const SEVERAL_WORDS = /\p{L}\S*(?:\s+\S+){2}|[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]{8}/u

/** What may go out unasked while a press is at work, by what of the things entered it holds. */
export function trustAtWork(
  { trust, links, told, hasTicked = false }: Press,
  request: SentRequest,
  carried: readonly KnownEntry[],
): Trust {
  const isUnread = carried.some(isUnsettled)
  // The question showed another text.
  if (trust === 'agreed') return isUnread ? 'open' : trust
  const isSavedOnLeaving = links !== undefined && carried.length > 0 && request.kind !== 'document'
  const isMessage = carried.some(entry => isUnsettled(entry) && SEVERAL_WORDS.test(entry.value))
  // "Write" opens a letter, or writes what stands in its dialog, and "Close" may well send that, or what was ticked there.
  const isSaved = () =>
    ((isUnread || hasTicked) && saysItWrites(request)) || (request.method !== 'GET' && isMessage)
  const isWritten = () => !leadsOn(told?.name ?? '') && isSaved()
  return trust === 'harmless' && (isSavedOnLeaving || isWritten()) ? 'open' : trust
}

/** What may go out unasked while nobody acts: the page's own life, unless it may still be for a press. */
export function trustLater(
  trust: Trust,
  { isUnread, isDistrusted, isSoon }: Readonly<Record<'isUnread' | 'isDistrusted' | 'isSoon', boolean>>,
): Trust {
  if (isUnread) return 'open'
  if (trust === 'agreed' || isDistrusted) return trust
  return isSoon ? 'open' : 'harmless'
}
