import { isCredentialField, isTicked, labelOf, masked } from '../consequence/fields.ts'
import { isWithin } from '../session/Box.ts'
import {
  isField,
  isUnseen,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { nameOf } from './fieldName.ts'

/** What stands in a field, or is chosen there. */
export function contentOf(field: SnapshotElement): string {
  if (isTicked(field) || isSuggested(field) || !isField(field)) return ''
  if (holdsChips(field)) return chipsIn(field)
  const options = optionsIn(field)
  const chosen = options.filter(({ flags }) => flags.includes('selected')).map(labelOf)
  const isWritten = options.length === 0 || isSuggesting(field)
  const text = isWritten ? writtenIn(field) : chosen.join(', ')
  const value = withoutIcons(text).replace(/(?<!\s)\s*[,;]$/, '')
  if (value && isCredentialField(field)) return masked(value)
  return value === nameOf(field) || saysOnlyInner(field, value) || OPENS_LIST.test(value) ? '' : value
}

/** Whether a box around a field shows no more than what that is called and holds. */
function saysOnlyInner(field: SnapshotElement, value: string): boolean {
  const isNamed = (each: SnapshotElement) => isField(each) && each.name !== '' && value.includes(each.name)
  const inner = elementsIn(field).find(isNamed)
  const texts = inner ? [inner.name, contentOf(inner)].filter(Boolean) : []
  return texts.length > 0 && texts.reduce((left, text) => left.replaceAll(text, ''), value).trim() === ''
}

/** What an entry takes the place of: the text of a field, or what is chosen in a list. */
export function heldBy(field: SnapshotElement): string {
  return field.text || (field.role === 'combobox' ? contentOf(field) : '')
}

function writtenIn(field: SnapshotElement): string {
  return searchedIn(field) || drawnText(field) || textBeside(field)
}

function searchedIn(field: SnapshotElement): string {
  return field.text || (elementsIn(field).find(isFieldInList)?.text ?? '')
}

/** Many a list to choose from is a box around the field in which one can search it. */
export function isFieldInList(field: SnapshotElement): boolean {
  return field.role === 'textbox' && elementsAround(field).some(({ role }) => role === 'combobox')
}

/** What a number in a field counts, where that stands right beside it: " %", " €", or with the number once more: "20°C". */
export function unitOf(field: SnapshotElement): string {
  const beside = field.parent?.content ?? []
  const at = beside.indexOf(field)
  const [before = '', behind = ''] = [beside[at - 1], beside[at + 1]].map(part => {
    return (typeof part === 'object' ? part.text : part)?.trim()
  })
  if (!/^[\d.,\s]+$/.test(field.text)) return ''
  const shown = behind.startsWith(field.text) ? behind.slice(field.text.length).trim() : behind
  const unit = UNIT.test(shown) ? shown : SIGN.test(before) ? before : ''
  return unit && ` ${unit}`
}

/** A button before a sum may take it away, "Minus", or offer to turn that round: "Make positive". Between two buttons, it is only counted up and down. */
export function signOf(field: SnapshotElement): string {
  const beside = field.parent?.content ?? []
  const at = beside.indexOf(field)
  const [before, behind] = [beside[at - 1], beside[at + 1]].map(part =>
    typeof part === 'object' && part.role === 'button' ? labelOf(part) : '',
  )
  const isMinus = [MINUS, TURNS_POSITIVE].some(sign => sign.test(before ?? ''))
  return !behind && isMinus && /^\d[\d.,\s]*$/.test(field.text) ? '−' : ''
}

const MINUS = /^(?:[-−–]|minus|moins|menos|meno|min|eksi|минус|μείον|マイナス|负|負|减|減)$/iu

const TURNS_POSITIVE = /\bpositi|положит|プラス/iu

const SIGN = /^(?:[%‰°]|\p{Sc})$/u

const UNIT = /^(?:[%‰]|°[CF]?|\p{Sc}|\p{L}{1,3})$/u

/** Some lists to choose from have a field with an arrow beside them. */
const OPENS_LIST = /^[▼▾▿⌄]$/

export function optionsIn(field: SnapshotElement): readonly SnapshotElement[] {
  return elementsIn(field).filter(({ role }) => role === 'option')
}

/** Below a field, pages suggest what could be entered there, and mark the first as selected before anybody takes it. */
function isSuggesting({ role, flags }: SnapshotElement): boolean {
  return role === 'combobox' && flags.includes('expanded')
}

function isSuggested({ role, parent }: SnapshotElement): boolean {
  return role === 'listbox' && parent !== null && isSuggesting(parent)
}

/**
 * Lists that a page draws itself have what was chosen there beside the field in which one can search them, and many a mail
 * has its recipients in a list with the field for the next one.
 */
export function textBeside(field: SnapshotElement): string {
  const { role, name, parent } = field
  if (searchedIn(field) || !parent || optionsIn(field).length > 0) return ''
  if (role !== 'combobox') return parent.role === 'list' ? chipsIn(parent) : ''
  const drawn = partsIn(parent).filter(part => isDrawnFor(part, field))
  if (name && drawn.length === 0 && !hasNoRoom(field)) return parent.role === 'list' ? chipsIn(parent) : ''
  const texts = parent.content.map(part => {
    if (typeof part === 'string') return part
    return drawn.includes(part) ? shownText(part) : ''
  })
  return texts.filter(said => said && !ASKS.test(said)).join(' ') || chipsIn(parent)
}

/** "Select…" */
const ASKS = /(?:…|\.{3})$/

/** Narrower than a letter or two, a field only waits for somebody to search. What is chosen is drawn beside it. */
const MIN_ROOM = 12

/** Whether a text lies where a field is, or beside one without room. */
function isDrawnFor(part: SnapshotElement, field: SnapshotElement): boolean {
  if (part.role !== 'generic' || isUnseen(part)) return false
  return (
    hasNoRoom(field) ||
    isCleared(field) ||
    (part.box !== null && field.box !== null && isWithin(part.box, field.box))
  )
}

/** Whether a "×" right behind a field without a name takes away what was chosen there. */
function isCleared({ name, parent }: SnapshotElement): boolean {
  const beside = parent?.parent?.content ?? []
  const next = beside.find((_, index) => index > 0 && beside[index - 1] === parent)
  return !name && typeof next === 'object' && next.role === 'button' && /^[×✕✖]$/.test(textOf(next))
}

function textOf({ content }: SnapshotElement): string {
  return content.map(part => (typeof part === 'string' ? part : textOf(part))).join('')
}

function hasNoRoom({ box }: SnapshotElement): boolean {
  return box !== null && box.width > 0 && box.width < MIN_ROOM
}

/** Such as recipients, each of which can be taken away. */
function chipsIn({ role, content }: SnapshotElement): string {
  if (role !== 'list' && role !== 'listbox') return ''
  const parts = content.filter(part => typeof part === 'string' || !isField(part))
  const texts = parts.map(part => (typeof part === 'string' ? part : chipText(part)))
  return texts.map(withoutIcons).filter(Boolean).join(', ')
}

function chipText(part: SnapshotElement): string {
  if (part.role === 'button') return ''
  const texts = part.content.map(inner => (typeof inner === 'string' ? inner : chipText(inner)))
  return part.name || texts.filter(Boolean).join(' ')
}

/** Recipients and the like stand in a list that calls itself one to choose from, with buttons to take them away. */
export function holdsChips(element: SnapshotElement): boolean {
  const isControl = ({ role }: SnapshotElement) => role === 'button' || role === 'textbox'
  return element.role === 'listbox' && elementsIn(element).some(isControl)
}

function drawnText(field: SnapshotElement): string {
  const content = field.content.filter(
    part =>
      typeof part === 'string' ||
      !(isHidden(part) || isSuggested(part) || isFieldInList(part) || optionsIn(part).length > 0),
  )
  return shownText({ ...field, content }, Number.POSITIVE_INFINITY)
}

export function isChecked(field: SnapshotElement): boolean {
  return isTicked(field) && field.flags.includes('checked')
}

/** Many a list to choose from keeps its value also in a field that nobody sees. */
export function isHidden({ flags }: SnapshotElement): boolean {
  return flags.includes('aria-hidden')
}
