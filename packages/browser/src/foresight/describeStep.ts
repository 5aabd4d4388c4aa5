import type { ApprovalDetail } from '@velmora/core/types'
import { isCredentialField, isSearchField, labelOf } from '../consequence/fields.ts'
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
import { changedLines } from '../tools/textChanges.ts'
import { pricesAround } from './amounts.ts'
import { contentOf, isChecked, isHidden, labelOfBox, labelOfField } from './fieldContent.ts'
import { formAround, isOfOtherForm } from './formAround.ts'
import { isInSelectedRow, selectedAround } from './selectedRows.ts'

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
  const isSent = (field: SnapshotElement) => counts(field) && !isOfOtherForm(field, pressed)
  const fields = form ? [...elementsIn(form)].filter(isSent) : []
  const boxes = fields.filter(field => isChecked(field) && (form === row || !isInSelectedRow(field)))
  const told = row && !asked ? rowText(row, pressed) : ''
  const entered = fields.flatMap(field => [
    // In a long page of a wiki, nobody finds them.
    ...(isCredentialField(field)
      ? []
      : detail('Changed lines', changesSince(firstTexts.get(field.ref), field.text))),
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

/** Many a list of recipients keeps what it shows also in a field that nobody sees. */
function saysSame(one: string, other: string): boolean {
  const wordsIn = (text: string) => text.replace(/[\s\p{P}]+/gu, '')
  return wordsIn(one) === wordsIn(other)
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
