import { takesText } from '../consequence/fields.ts'
import type { KnownEntry } from './Entries.ts'
import type { Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import { isAction, type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from './surroundings.ts'

/** Which entries are over since the last press: saved or called off with it, or never taken by their page. */
export function goneSince(
  presses: readonly Press[],
  now: PageReading,
): ((entry: KnownEntry) => boolean) | undefined {
  const last = presses.at(-1)
  const isNew = (each: SnapshotElement) => isDialog(each) && !(last && wasThere(each, last.reading))
  // What lies over the page may hide the rest, and ask whether to discard it.
  if (!last || elementsIn(now.root).some(isNew)) return undefined
  if (last.leaves || last.isConsequential) {
    const pages = [last.reading, ...(last.opening ? [last.opening.press.reading] : [])]
    // A row for new entries may stay, and be empty again.
    return entry => pages.some(page => shows(page, entry)) && !shows(now, entry)
  }
  // Many a page empties its form though nothing went out. Only a text is found again in what it sends later.
  if (last.isRefused) {
    const isOwnChoice = ({ isChoice, step }: KnownEntry) => isChoice === true && step === last.step
    return entry =>
      entry.refusedAt === undefined &&
      (isOwnChoice(entry) || shows(last.reading, entry)) &&
      !shows(now, entry)
  }
  if (last.element && isAction(last.element)) return undefined
  return entry => last.reading.elements.has(entry.ref) && isNotTaken(entry, presses, now)
}

/** Whether a dialog was open before, also if another lay over it meanwhile and it has another reference since. */
export function wasThere(dialog: SnapshotElement, { elements }: PageReading): boolean {
  return [dialog, ...elementsIn(dialog)].some(({ ref }) => elements.has(ref))
}

/** Whether a page shows an entry: in its field, or in the cell that this was. */
function shows(page: PageReading, entry: KnownEntry): boolean {
  const { ref, value, before = '', isChoice, box } = entry
  const field = page.elements.get(ref)
  // What is chosen in a list that a page draws itself stands beside its field.
  const isBeside = isChoice && field?.role === 'combobox' && field.text === ''
  if (field && !isBeside) return isChoice || box !== undefined || (field.text !== '' && field.text !== before)
  const near = nearIn(page, entry)
  // A list may say more of what is chosen there: "Gift 25.49".
  const shown = isChoice ? value.replace(/[^\p{L}]+$/u, '') : value
  return near !== undefined && signsOf(shownText(near, MAX_NEAR)).includes(signsOf(shown))
}

/**
 * Whether a field or a cell says nothing else than before one wrote there: many a list takes only what is chosen from it, and
 * many a calendar only a day that one clicks.
 */
function isNotTaken(entry: KnownEntry, presses: readonly Press[], now: PageReading): boolean {
  const { ref, value, shownAs = value, before: first = '', isForNew } = entry
  // What the page had filled in for a new thing goes out with that.
  if (isForNew && first === shownAs) return false
  const field = entry.box || entry.isChoice ? undefined : now.elements.get(ref)
  // A field that is empty again may have made a tag of it, or added it to a list.
  if (field && first !== value && field.text === first && (first || !isShownAround(field, value, now)))
    return true
  const near = now.elements.has(ref) ? undefined : nearIn(now, entry)
  const isBefore = ({ reading: { elements } }: Press) =>
    !elements.has(entry.ref) && elements.has(near?.ref ?? '')
  const before = near && presses.findLast(isBefore)?.reading.elements.get(near.ref)
  if (!before) return false
  // The payee "Paper Moon Books" doesn't say that the category is "Books".
  const known = [...wordsOf(before)]
  // What one writes in by now is another cell.
  return wordsOf(near, takesText).every(word => {
    const at = known.indexOf(word)
    return at >= 0 && known.splice(at, 1).length > 0
  })
}

function isShownAround(field: SnapshotElement, value: string, { root }: PageReading): boolean {
  const whole = elementsAround(field).find(isDialog) ?? root
  return !takesText(field) || signsOf(shownText(whole, Number.POSITIVE_INFINITY)).includes(signsOf(value))
}

/** As far as a row reaches around one of its cells. */
const NEAR = 3
const MAX_NEAR = 2_000

export function nearIn(
  { elements }: PageReading,
  { around = [] }: Pick<KnownEntry, 'around'>,
): SnapshotElement | undefined {
  return around.slice(0, NEAR).flatMap(ref => elements.get(ref) ?? [])[0]
}

/** Whether a field stands in another row than something that was entered before, whose row is still there. */
export function isElsewhere(entry: KnownEntry, field: SnapshotElement, now: PageReading): boolean {
  const near = nearIn(now, entry)
  return near !== undefined && !elementsAround(field).some(({ ref }) => ref === near.ref)
}

/** Whether what something stood in was there before and is gone. Of a cell that had closed already, the row tells it. */
export function isGoneWith(
  each: Pick<KnownEntry, 'ref' | 'around'>,
  before: PageReading,
  { elements }: PageReading,
): boolean {
  const place = before.elements.get(each.ref) ?? nearIn(before, each)
  return place !== undefined && !elements.has(place.ref)
}

function wordsOf(element: SnapshotElement, isOut?: (part: SnapshotElement) => boolean): readonly string[] {
  return shownText(element, MAX_NEAR, isOut).split(/\s+/)
}

/** A sum of 42.5 may show as 42.50. */
function signsOf(text: string): string {
  return text.replace(/[^\p{L}\p{N}]+/gu, '').toLowerCase()
}
