import { countEach } from '../session/countEach.ts'
import { oncePerElement } from '../session/oncePerElement.ts'
import { type PageReading, savesIn } from '../session/PageReading.ts'
import { rowAround } from '../session/rows.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, pageAround, partsIn } from '../session/surroundings.ts'
import { piecesOf } from '../session/textSources.ts'
import { isEditable, isSearchField } from './fields.ts'
import { WITHOUT_BLANKS } from './phrases.ts'

// Whether trying a button can lose something. What a site has told, it still has: only a request changes that. What a page keeps in
// the browser, or holds until somebody saves it, can be gone at once.

/** Whether something that a button may work on is written down in the browser and nowhere else. */
export function isOnlyHere(pressed: SnapshotElement, { told, kept }: PageReading): boolean {
  if (kept.size === 0) return false
  const isOnly = (text: string) => kept.has(text) && !told.has(text)
  const row = rowAround(pressed)
  if (row) return textsOnlyIn(row, pressed).some(isOnly)
  // Elsewhere on the page, a single word may be a setting.
  const page = pageAround(pressed)
  // Of what is being written, many a page keeps a draft.
  const written = new Set(elementsIn(page).filter(isEditable).flatMap(writtenIn))
  return textsOf(page).some(text => isOnly(text) && isPhrase(text) && !written.has(text))
}

/** An editor of code shows its lines beside the field that takes them. */
function writtenIn(field: SnapshotElement): readonly string[] {
  if (!field.flags.includes('code')) return piecesOf(field.text)
  const shown = elementsAround(field)
    .map(each => textsOf(each))
    .find(({ length }) => length > 0)
  return [...piecesOf(field.text), ...(shown ?? [])]
}

/** Whether the site has what a button works on, with all that was written there. */
export function isOnSite(pressed: SnapshotElement, reading: PageReading, isWrittenOn: boolean): boolean {
  const { told, named, kept, keeper } = reading
  // Nothing is lost before its workers are told.
  if (keeper === 'worker' && savesIn(reading)) return !isWrittenOn
  const row = rowAround(pressed)
  // Nobody knows which part of the page it is for.
  if (!row) return !isOnlyHere(pressed, reading) && !isWrittenOn && told.size > 0
  // Many a page keeps what its list was searched for.
  const searched = new Set(searchedBeside(row))
  const isKept = (text: string) => kept.has(text) && !searched.has(text)
  const texts = textsOnlyIn(row, pressed)
  if (texts.some(text => isKept(text) && !told.has(text))) return false
  const fields = elementsIn(row).filter(each => isEditable(each) && !isSearchField(each))
  return (
    texts.some(text => (told.has(text) || named.has(text)) && !isKept(text)) &&
    fields.flatMap(({ text }) => piecesOf(text)).every(text => told.has(text))
  )
}

/** What stands in the fields of a page, but for those of a row. */
function searchedBeside(row: SnapshotElement): readonly string[] {
  const own = new Set(elementsIn(row))
  const fields = elementsIn(pageAround(row)).filter(each => isEditable(each) && !own.has(each))
  return fields.flatMap(({ text }) => piecesOf(text))
}

/** Two words, and not what a program calls its parts: "web.0". */
function isPhrase(text: string): boolean {
  return /\p{L}\S* \S*\p{L}/u.test(text) || WITHOUT_BLANKS.test(text)
}

const FRAME_ROLES: ReadonlySet<string> = new Set(['banner', 'navigation', 'contentinfo', 'complementary'])

/** What stands in a row and in none beside it. */
function textsOnlyIn(row: SnapshotElement, pressed: SnapshotElement): readonly string[] {
  const counts = row.parent && countsIn(row.parent)
  return textsOf(row, pressed).filter(text => (counts?.get(text) ?? 0) < 2)
}

/** In how many rows of a list each text stands. */
const countsIn = oncePerElement(list => countEach(partsIn(list).map(row => textsOf(row))))

function textsOf(element: SnapshotElement, without?: SnapshotElement): readonly string[] {
  if (element === without || FRAME_ROLES.has(element.role)) return []
  const inside = element.content.flatMap(part =>
    typeof part === 'string' ? piecesOf(part) : textsOf(part, without),
  )
  return [...piecesOf(element.name), ...inside]
}
