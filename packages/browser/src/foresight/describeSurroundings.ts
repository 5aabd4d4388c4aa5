import type { ApprovalDetail } from '@velmora/core/types'
import { isTicked, labelOf } from '../consequence/fields.ts'
import { type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import type { Entry } from '../session/BrowserSession.ts'
import {
  elementsAround,
  elementsIn,
  partsAround,
  questionAround,
  speakingPart,
} from '../session/surroundings.ts'
import { pricesAround } from './amounts.ts'
import { contentOf, isChecked, isHidden, labelOfField } from './fieldContent.ts'
import type { PageFacts } from './pageFacts.ts'

const MAX_CHOSEN = 10
const MAX_FIELDS = 3

interface Known {
  readonly entries: readonly Entry[]
  readonly facts: PageFacts
  readonly isPurchase: boolean
  /** A key that is pressed in a field sends what stands there; other steps put something else into it. */
  readonly isKey: boolean
}

/**
 * What pressing an element would send, to whom and for how much, as the page shows it: the sums of a purchase, the
 * question or form that the element stands in, what else was entered on the page, and what is selected there.
 */
export function describeSurroundings(
  pressed: SnapshotElement,
  { entries, facts, isPurchase, isKey }: Known,
): readonly ApprovalDetail[] {
  const { texts, hint } = facts
  const counts = (field: SnapshotElement) => !isHidden(field) && (isKey || field !== pressed)
  const form = formAround(pressed, field => counts(field) && contentOf(field, texts) !== '')
  const fields = form ? [...elementsIn(form)].filter(counts) : []
  const shown = [
    ...(labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)),
    ...(isPurchase ? pricesAround(pressed) : []),
    ...detail('The page asks', askedAround(pressed)),
    ...fields.flatMap(field => detail(labelOfField(field), asEntered(contentOf(field, texts), entries))),
    ...detail('Ticked', fields.filter(isChecked).map(labelOfField).join(', ')),
    ...(form ? [] : detail('Selected', selectedAround(pressed, isPurchase ? [] : facts.selected))),
  ]
  const isShown = ({ value }: Entry) => shown.some(each => wordsIn(each.value).includes(wordsIn(value)))
  const told = fields.filter(field => isTicked(field) || contentOf(field, texts))
  const filled = new Set([...told, ...(isKey ? [] : [pressed])].map(({ ref }) => ref))
  const others = entries.filter(entry => !filled.has(entry.ref) && !isShown(entry))
  return [...shown, ...describeEntries(others)]
}

export function describeEntries(entries: readonly Entry[]): readonly ApprovalDetail[] {
  return entries.flatMap(({ label, value }) => detail(label, value))
}

function detail(label: string, value: string): readonly ApprovalDetail[] {
  return value ? [{ label: label || 'Field', value }] : []
}

/** The nearest part of the page in which something was entered, unless a question stands nearer. */
function formAround(
  pressed: SnapshotElement,
  isFilled: (field: SnapshotElement) => boolean,
): SnapshotElement | undefined {
  const asking = questionAround(pressed) ? speakingPart(pressed)?.element : undefined
  for (const { element, fields } of partsAround(pressed)) {
    if (fields.some(isFilled)) return element
    if (element === asking) return undefined
  }
  return undefined
}

/** All that stands beside the question, such as what is to be deleted. In a long form, that names only its fields. */
function askedAround(pressed: SnapshotElement): string {
  const question = questionAround(pressed)
  const { text = '', fields = [] } = speakingPart(pressed) ?? {}
  return question && fields.length <= MAX_FIELDS ? text : question
}

/** Rows and the like that a button beside them works on. */
function selectedAround(pressed: SnapshotElement, coloured: readonly string[]): string {
  const page = [...elementsAround(pressed)].at(-1)
  const told = page ? [...elementsIn(page)].filter(isSelectedRow) : []
  const rows = told.length > 0 ? told.map(row => withoutIcons(shownText(row, 200))) : coloured
  const names = rows.slice(0, MAX_CHOSEN)
  const more = rows.length - names.length
  return [...names, ...(more > 0 ? [`and ${more} more`] : [])].join('\n')
}

const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'listitem', 'article'])

function isSelectedRow(element: SnapshotElement): boolean {
  if (!ROW_ROLES.has(element.role)) return false
  return element.flags.includes('selected') || [...elementsIn(element)].some(isChecked)
}

/** Outlines run the lines of a text together. */
function asEntered(value: string, entries: readonly Entry[]): string {
  const words = wordsIn(value)
  const entry = entries.find(each => each.value.includes('\n') && wordsIn(each.value) === words)
  return entry?.value ?? value
}

function wordsIn(text: string): string {
  return text.replace(/[\s\p{P}]+/gu, '')
}
