import type { ApprovalDetail } from '@velmora/core/types'
import { isSearchField, isTicked, labelOf } from '../consequence/fields.ts'
import {
  FIELD_ROLES,
  isAction,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { rowAround, rowText } from '../session/rows.ts'
import {
  elementsAround,
  elementsIn,
  isDialog,
  partsAround,
  questionAround,
  speakingPart,
} from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { changedLines } from '../tools/textChanges.ts'
import { pricesAround } from './amounts.ts'
import { contentOf, isChecked, isHidden, labelOfBox, labelOfField } from './fieldContent.ts'

const MAX_CHOSEN = 10
const MAX_FIELDS = 3

/** What a question is about. */
export interface AskedStep {
  /** What it presses, if anything. */
  readonly pressed: SnapshotElement | undefined
  readonly isPurchase: boolean
  /** A key that is pressed in a field sends what stands there; other steps put something else into it. */
  readonly isKey: boolean
}

/**
 * What a step would send, do with which one, to whom and for how much, as the page shows it: the row, question or form
 * that its button stands in, what is selected there, and the sums nearby.
 */
export function describeStep(
  { pressed, isPurchase, isKey }: AskedStep,
  { hints, firstTexts, files, selected, chosen }: PageReading,
): readonly ApprovalDetail[] {
  if (!pressed) return []
  // Some tell the keys that press the button, too.
  const hint = (hints.get(pressed.ref) ?? '').replace(/\s*\[[^\]]*\]/g, '')
  // What is disabled isn't sent, such as the number of a list's page.
  const counts = (field: SnapshotElement) =>
    !isHidden(field) &&
    !field.flags.includes('disabled') &&
    (isKey || field !== pressed) &&
    !isSearchField(field)
  const isFilled = (field: SnapshotElement) => counts(field) && contentOf(field) !== ''
  const row = rowAround(pressed)
  const asked = askedAround(pressed)
  // In a dialog, something may only be ticked. On the whole page, other boxes are ticked, too.
  const isInDialog = [...elementsAround(pressed)].some(isDialog)
  const isTickedThere = (field: SnapshotElement) => isInDialog && counts(field) && isChecked(field)
  const entry = formAround(pressed, isFilled) ?? formAround(pressed, isTickedThere)
  const form = asked ? entry : (row ?? entry)
  const isOther = (field: SnapshotElement) => {
    return formOf(field) !== undefined && formOf(pressed) !== undefined && formOf(field) !== formOf(pressed)
  }
  const fields = form ? [...elementsIn(form)].filter(field => counts(field) && !isOther(field)) : []
  const boxes = fields.filter(field => isChecked(field) && (form === row || !isInSelectedRow(field)))
  const told = row && !asked ? rowText(row, pressed) : ''
  const entered = fields.flatMap(field => [
    // In a long page of a wiki, nobody finds them.
    ...detail('Changed lines', changesSince(firstTexts.get(field.ref), field.text)),
    ...detail(labelOfField(field), contentOf(field)),
  ])
  const title = titleOf(pressed)
  const prices = told && !isPurchase ? [] : pricesAround(pressed, isPurchase)
  return [
    ...(labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)),
    ...(labelOf(pressed).includes(told) ? [] : detail('Beside it', told)),
    ...detail('Page', title),
    ...prices,
    ...(told || asked || entered.length > 0 ? [] : detail('The page says', saidWith(prices, title, pressed))),
    ...detail('The page asks', asked),
    ...entered.filter(
      ({ value }, index) => !entered.slice(0, index).some(other => saysSame(other.value, value)),
    ),
    ...detail('Ticked', boxes.map(labelOfBox).join(', ')),
    ...detail('Chosen', chosenIn(form, chosen).join(', ')),
    ...detail('Files', files.join(', ')),
    ...(told ? [] : detail('Selected', selectedAround(pressed, isPurchase || form ? [] : selected))),
  ]
}

function detail(label: string, value: string): readonly ApprovalDetail[] {
  return value ? [{ label: label || 'Field', value }] : []
}

function changesSince(before: string | undefined, now: string): string {
  if (!before) return ''
  const { gone, added } = changedLines(before, now)
  return [...gone.map(line => `− ${line}`), ...added.map(line => `+ ${line}`)].join('\n')
}

const MAX_SAID = 600

/** What a page sums up before a payment beside its price, such as who gets it. */
function saidWith(prices: readonly ApprovalDetail[], title: string, pressed: SnapshotElement): string {
  const part = [...partsAround(pressed)].find(({ text }) => prices.every(({ value }) => text.includes(value)))
  if (!part || prices.length === 0 || part.text.length > MAX_SAID) return ''
  const known = [title, ...prices.flatMap(({ label, value }) => [label, value])]
  const isNew = (line: string) =>
    !known.some(said => said.includes(line)) &&
    /\p{L}/u.test(known.reduce((rest, said) => rest.replace(said, ''), line))
  return part.text.split('\n').filter(isNew).join('\n')
}

/** What a page is about, such as the article that a button deletes. */
function titleOf(pressed: SnapshotElement): string {
  const page = [...elementsAround(pressed)].at(-1)
  const isTitle = (each: SnapshotElement) =>
    each.role === 'heading' &&
    each.flags.includes('level=1') &&
    // There, it is the name of the site.
    ![...elementsAround(each)].some(({ role }) => role === 'banner')
  const title = [...(page ? elementsIn(page) : [])].find(isTitle)
  return title ? labelOf(title) || shownText(title, 200) : ''
}

/** Forms are counted anew in each frame. */
function formOf({ flags, ref }: SnapshotElement): string | undefined {
  const form = flags.find(flag => flag.startsWith('form='))
  return form && `${/^f\d+/.exec(ref)?.[0]} ${form}`
}

/** Many a list of recipients keeps what it shows also in a field that nobody sees. */
function saysSame(one: string, other: string): boolean {
  const wordsIn = (text: string) => text.replace(/[\s\p{P}]+/gu, '')
  return wordsIn(one) === wordsIn(other)
}

/**
 * The part of the page with all that the pressed button's form sends. Lists are often one large form, and pages do
 * without: there it is the nearest part in which something was entered, unless a question stands nearer.
 */
function formAround(
  pressed: SnapshotElement,
  isFilled: (field: SnapshotElement) => boolean,
): SnapshotElement | undefined {
  const page = [...elementsAround(pressed)].at(-1)
  const form = formOf(pressed)
  const sent =
    form && page ? [...elementsIn(page)].filter(each => formOf(each) === form && isFilled(each)) : []
  if (sent.length > 0 && !sent.some(isInSelectedRow)) {
    return [...elementsAround(pressed)].find(each => {
      const inside = new Set(elementsIn(each))
      return sent.every(field => inside.has(field))
    })
  }
  const asking = questionAround(pressed) ? speakingPart(pressed)?.element : undefined
  for (const each of elementsAround(pressed)) {
    if ([...elementsIn(each)].some(isFilled)) return each
    // A question beside what was entered is about that.
    if ((each === asking && rowAround(pressed)) || isDialog(each)) return undefined
  }
  return undefined
}

/** Buttons and lists that a page draws itself, as they look when they are chosen. */
function chosenIn(form: SnapshotElement | undefined, looks: readonly string[]): readonly string[] {
  const inside = form ? [...elementsIn(form)] : []
  const isChosen = (element: SnapshotElement) => {
    const { role, flags, parent } = element
    if (FIELD_ROLES.has(role) || (parent && FIELD_ROLES.has(parent.role))) return false
    if (['pressed', 'selected', 'checked'].some(flag => flags.includes(flag)))
      return role !== 'tab' && role !== 'row'
    return isAction(element) && looks.includes(labelOf(element).replace(/\s+/g, ' '))
  }
  return inside.filter(isChosen).map(element => withoutIcons(labelOf(element) || shownText(element, 80)))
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
  const rows = told.length > 0 ? told.map(row => rowText(row) || withoutIcons(shownText(row, 200))) : coloured
  const names = rows.slice(0, MAX_CHOSEN)
  const more = rows.slice(MAX_CHOSEN).map(row => clipText(row, 30))
  return [...names, ...(more.length > 0 ? [`and ${more.length} more: ${more.join(', ')}`] : [])].join('\n')
}

const ROW_ROLES: ReadonlySet<string> = new Set(['row', 'listitem', 'article'])

/** With several boxes, a row tells what somebody may do, say. */
function isSelectedRow(element: SnapshotElement): boolean {
  if (!ROW_ROLES.has(element.role)) return false
  if (element.flags.includes('selected')) return true
  const [only, ...more] = [...elementsIn(element)].filter(isTicked)
  return only !== undefined && more.length === 0 && isChecked(only) && rowText(element) !== ''
}

function isInSelectedRow(box: SnapshotElement): boolean {
  const row = [...elementsAround(box)].find(({ role }) => ROW_ROLES.has(role))
  return row !== undefined && isSelectedRow(row)
}
