import type { ApprovalDetail } from '@velmora/core/types'
import { isCredentialField, isTicked, labelOf } from '../consequence/fields.ts'
import { FIELD_ROLES, type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import type { Entry } from '../session/BrowserSession.ts'
import {
  elementsAround,
  elementsIn,
  partsAround,
  questionAround,
  speakingPart,
} from '../session/surroundings.ts'
import { masked } from '../tools/browserTool.ts'
import { amountsAround } from './amounts.ts'

const MAX_CHOSEN = 10
const MAX_LABEL = 40

/**
 * What pressing an element would send, to whom and for how much, as the page shows it: the sums of a purchase, the
 * question or form that the element stands in, what else was entered on the page, and what is selected there.
 */
export function describeSurroundings(
  pressed: SnapshotElement,
  entries: readonly Entry[],
  isPurchase: boolean,
): readonly ApprovalDetail[] {
  const form = formAround(pressed)
  const fields = form ? [...elementsIn(form)].filter(field => field !== pressed && !isHidden(field)) : []
  const shown = [
    ...(isPurchase ? amountsAround(pressed) : []),
    ...detail('The page asks', askedAround(pressed)),
    ...fields.flatMap(field => detail(labelOfField(field), asEntered(contentOf(field), entries))),
    ...detail('Ticked', fields.filter(isChecked).map(nameOf).join(', ')),
    ...(form ? [] : detail('Selected', selectedAround(pressed))),
  ]
  const isShown = ({ value }: Entry) => shown.some(each => wordsIn(each.value).includes(wordsIn(value)))
  const others = entries.filter(entry => entry.ref !== pressed.ref && !isShown(entry))
  return [...shown, ...describeEntries(others)]
}

export function describeEntries(entries: readonly Entry[]): readonly ApprovalDetail[] {
  return entries.flatMap(({ label, value }) => detail(label, value))
}

function detail(label: string, value: string): readonly ApprovalDetail[] {
  return value ? [{ label: label || 'Field', value }] : []
}

/** The nearest part of the page in which something was entered, unless a question stands nearer. */
function formAround(pressed: SnapshotElement): SnapshotElement | undefined {
  const isAsked = questionAround(pressed) !== ''
  for (const { element, fields, text } of partsAround(pressed)) {
    if (fields.some(field => field !== pressed && !isHidden(field) && contentOf(field))) return element
    if (isAsked && text) return undefined
  }
  return undefined
}

/** All that stands beside the question, such as what is to be deleted. */
function askedAround(pressed: SnapshotElement): string {
  return questionAround(pressed) && (speakingPart(pressed)?.text ?? '')
}

/** Rows and the like that a button beside them works on. */
function selectedAround(pressed: SnapshotElement): string {
  const page = [...elementsAround(pressed)].at(-1)
  const rows = page ? [...elementsIn(page)].filter(isSelectedRow) : []
  const names = rows.slice(0, MAX_CHOSEN).map(row => withoutIcons(shownText(row, 200)))
  const more = rows.length - names.length
  return [...names, ...(more > 0 ? [`and ${more} more`] : [])].join('\n')
}

const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'listitem', 'article'])

function isSelectedRow(element: SnapshotElement): boolean {
  if (!ROW_ROLES.has(element.role)) return false
  return element.flags.includes('selected') || [...elementsIn(element)].some(isChecked)
}

function isChecked(field: SnapshotElement): boolean {
  return isTicked(field) && field.flags.includes('checked')
}

/** What stands in a field, or is chosen there. */
function contentOf(field: SnapshotElement): string {
  if (isTicked(field) || !FIELD_ROLES.has(field.role)) return ''
  const options = [...elementsIn(field)].filter(({ role }) => role === 'option')
  const chosen = options.filter(({ flags }) => flags.includes('selected')).map(labelOf)
  const content = field.content.filter(part => typeof part === 'string' || !isHidden(part))
  const text = shownText({ ...field, content }, Number.POSITIVE_INFINITY)
  const value = options.length > 0 ? chosen.join(', ') : withoutIcons(text).replace(/\s*[,;]$/, '')
  if (value === nameOf(field)) return ''
  return value && isCredentialField(field) ? masked(value) : value
}

/** Outlines run the lines of a text together. */
function asEntered(value: string, entries: readonly Entry[]): string {
  const words = wordsIn(value)
  const entry = entries.find(each => each.value.includes('\n') && wordsIn(each.value) === words)
  return entry?.value ?? value
}

/** Some fields have their name only as a text before them. */
function labelOfField(field: SnapshotElement): string {
  let label = nameOf(field)
  for (let each = field; !label && each.parent; each = each.parent) {
    const { content } = each.parent
    const before = content.slice(0, content.indexOf(each))
    const last = before.findLastIndex(part => typeof part !== 'string' && holdsField(part))
    const texts = before.slice(last + 1).map(part => (typeof part === 'string' ? part : labelOf(part)))
    label = texts.flatMap(text => text.split(/[:\n]/)).findLast(text => /\p{L}/u.test(text)) ?? ''
  }
  return withoutIcons(label).slice(0, MAX_LABEL)
}

function holdsField(element: SnapshotElement): boolean {
  return [element, ...elementsIn(element)].some(({ role }) => FIELD_ROLES.has(role))
}

/** Many a list to choose from keeps its value also in a field that nobody sees. */
function isHidden({ flags }: SnapshotElement): boolean {
  return flags.includes('aria-hidden')
}

function nameOf({ name }: SnapshotElement): string {
  return withoutIcons(name).replace(/\s*[*:]+$/, '')
}

function wordsIn(text: string): string {
  return text.replace(/[\s\p{P}]+/gu, '')
}
