import { isCredentialField, isEditable, labelOf } from '../consequence/fields.ts'
import { normalizeLabel, withoutSigns } from '../consequence/phrases.ts'
import { TAKES_OUT } from '../consequence/words/index.ts'
import type { PageReading } from './PageReading.ts'
import { isChip, isRow, rowAround } from './rows.ts'
import { BETWEEN, rowText } from './rowText.ts'
import { type SnapshotElement, shownText } from './SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, partsIn } from './surroundings.ts'

/** What a press took out of its form: a line of a bill, a column of a table, or a tag. */
export interface TakenRow {
  readonly told: string
  /** What the button says, such as "Unignore", unless that is only that it takes something out. */
  readonly deed?: string
  /** One of its fields, which knows its form, without the page around it. A tag has none, and neither has many a line. */
  readonly field?: SnapshotElement
  /** What was pressed in it, by reference. */
  readonly by: string
  /** What held it, or stands in the same form, by reference. */
  readonly list: string
}

/** The same in a form that its site has drawn anew without it, and whose elements have new references since. */
export function takenAnew(row: TakenRow, { root }: PageReading): TakenRow | undefined {
  const frame = /^(?:f\d+)?/.exec(elementsIn(root).find(({ ref }) => ref)?.ref ?? '')?.[0] ?? ''
  const { field, told } = row
  const isBack = elementsIn(root).some(
    each => isRow(each) && shownText(each).includes(told.replaceAll(BETWEEN, ' ')),
  )
  if (isBack || !field) return undefined
  return { ...row, field: { ...field, ref: field.ref.replace(/^(?:f\d+)?/, frame) } }
}

/** As much as tells it from the others. */
const MAX_TEXTS = 3

/** Where a press took its row away, what that was. */
export function takenBy(pressed: SnapshotElement, now: PageReading): TakenRow | undefined {
  const taken = rowTakenBy(pressed, now)
  return taken && { ...taken, ...deedOf(pressed, taken.told) }
}

function deedOf(pressed: SnapshotElement, told: string): Pick<TakenRow, 'deed'> {
  const deed = labelOf(pressed)
  // "Remove Tea" says no more than "Remove".
  const own = told.split(BETWEEN).reduce((rest, text) => rest.replace(text, ' '), deed)
  const plain = withoutSigns(normalizeLabel(own))
  return plain.length < 2 || deed.length > MAX_DEED || TAKES_OUT(plain) ? {} : { deed }
}

/** A longer one is a text of the row. */
const MAX_DEED = 40

function rowTakenBy(pressed: SnapshotElement, now: PageReading): TakenRow | undefined {
  if (pressed.parent && isChip(pressed.parent)) return tagTakenBy(pressed, pressed.parent, now)
  const row = rowAround(pressed)
  const list = row?.parent
  const told = row && textOf(row, pressed)
  const field = row && elementsIn(row).find(isEditable)
  if (told && !field && row.role === 'row') return lineTakenBy(pressed, told, now)
  if (!told || !field || !list) return undefined
  // Many a page keeps the boxes, and writes what is left into the first of them.
  const rowsOf = ({ content }: SnapshotElement) =>
    partsIn({ content }).filter(({ role }) => role === row.role)
  const there = now.elements.get(list.ref)
  const left = there ? rowsOf(there) : []
  const isGone = there && left.length < rowsOf(list).length && left.every(each => textOf(each) !== told)
  if (!isGone) return undefined
  return { told, field: { ...field, content: [], parent: null }, by: pressed.ref, list: list.ref }
}

/** Where the rows of a dialog have no fields, what one said is gone from all of it, and hasn't moved to another list there. */
function lineTakenBy(pressed: SnapshotElement, told: string, now: PageReading): TakenRow | undefined {
  const dialog = elementsAround(pressed).find(isDialog)
  const there = dialog && now.elements.get(dialog.ref)
  const names = told.split(BETWEEN).filter(text => /\p{L}/u.test(text))
  if (!there || names.length === 0) return undefined
  const [before, left] = [dialog, there].map(each => shownText(each, MAX_SHOWN))
  const countIn = (text = '', name: string) => text.split(name).length
  const isGone = names.every(name => countIn(left, name) < countIn(before, name))
  return isGone ? { told, by: pressed.ref, list: dialog.ref } : undefined
}

const MAX_SHOWN = 10_000

function tagTakenBy(pressed: SnapshotElement, tag: SnapshotElement, now: PageReading): TakenRow | undefined {
  const told = textOf(tag, pressed)
  const fieldIn = (each: SnapshotElement) => elementsIn(each).find(isEditable)
  // Outlines leave out a box that holds only one other by now.
  const form = elementsAround(tag).find(each => now.elements.has(each.ref) && fieldIn(each))
  const there = form && now.elements.get(form.ref)
  const field = there && fieldIn(there)
  const [name] = tag.content
  // Away from the mouse, a tag that is still there may show no cross.
  const isName = (each: SnapshotElement) =>
    typeof name === 'object' && each.role === name.role && shownText(each) === shownText(name)
  const isSame = (each: SnapshotElement) => (isChip(each) && textOf(each) === told) || isName(each)
  if (!told || !field || elementsIn(there).some(isSame)) return undefined
  return { told, by: pressed.ref, list: field.ref }
}

function textOf(row: SnapshotElement, pressed?: SnapshotElement): string {
  const fields = elementsIn(row).filter(isEditable)
  const entered = fields.filter(field => !isCredentialField(field)).map(contentOf)
  // That holds secrets, too.
  const texts = entered.length === fields.length ? rowText(row, pressed).split(BETWEEN) : []
  return [...new Set([...texts.filter(text => !entered.includes(text)), ...entered])]
    .filter(text => /[\p{L}\p{N}]/u.test(text))
    .slice(0, MAX_TEXTS)
    .join(BETWEEN)
}

function contentOf(field: SnapshotElement): string {
  const chosen = elementsIn(field).find(({ flags }) => flags.includes('selected'))
  return field.text || (chosen ? labelOf(chosen) : '')
}
