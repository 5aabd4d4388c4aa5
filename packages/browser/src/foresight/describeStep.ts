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
import type { KnownEntry, Opening } from '../session/PressChain.ts'
import { elementsAround, elementsIn, enclosingAction, isDialog, isQuestion } from '../session/surroundings.ts'
import { changedLines } from '../tools/textChanges.ts'
import { detail } from './detail.ts'
import { CHANGED_LINES, earlierEntries, enteredFirst, MAX_SEEN } from './earlierEntries.ts'
import {
  contentOf,
  isChecked,
  isDataCell,
  isHidden,
  labelOfBox,
  labelOfCell,
  labelOfField,
} from './fieldContent.ts'
import { isOfOtherForm } from './formAround.ts'
import { ALSO_SELECTED, belongsTo, leadingTo, openerOf, SAYS } from './openedFrom.ts'
import { type OwnPart, ownPart, rowsWithButtons } from './ownPart.ts'
import { hasSum, isTool, isTotal, linesIn, shortened } from './ownWords.ts'
import {
  isInSelectedRow,
  isSelectedRow,
  looksSelected,
  selectedAround,
  selectedBeside,
} from './selectedRows.ts'
import { saysNothing, UNNAMED } from './unnamed.ts'

/** What a question is about. */
export interface AskedStep {
  /** What it presses, if anything. */
  readonly pressed: SnapshotElement | undefined
  readonly isPurchase: boolean
  /** A key that is pressed in a field sends what stands there; other steps put something else into it. */
  readonly isKey: boolean
  /** Where what is pressed is dropped, if anywhere. */
  readonly onto?: SnapshotElement | undefined
  /** What opened the part of the page that it stands in. */
  readonly opening?: Opening | undefined
  /** What was entered and chosen on the way to it. */
  readonly entries?: readonly KnownEntry[]
}

/**
 * What a step would send, do with which one, to whom and for how much: the part of the page that its button belongs to, as
 * the page shows it, with what was entered and selected there.
 */
export function describeStep(asked: AskedStep, reading: PageReading): readonly ApprovalDetail[] {
  const { pressed, isPurchase, isKey, onto, opening, entries = [] } = asked
  if (!pressed) return []
  const { root, hints, files, chosen } = reading
  // Some tell the keys that press the button, too.
  const hint = (hints.get(pressed.ref) ?? '').replace(/\[[^[\]]*\]/g, '').trim()
  // What is disabled isn't sent, such as the number of a list's page.
  const counts = (field: SnapshotElement) =>
    !isHidden(field) &&
    !isTool(field) &&
    !field.flags.includes('disabled') &&
    (isKey || field !== pressed) &&
    !isSearchField(field)
  const isFilled = (field: SnapshotElement) => counts(field) && contentOf(field) !== ''
  const before = opening ? leadingTo(opening, describeStep) : []
  const opened = opening && belongsTo(opening, before) ? opening.part : undefined
  const part = ownPart(pressed, { isFilled, isPurchase, opened })
  const said = shortened(part.lines)
  if (onto) return describeMove(pressed, onto, part.kind === 'row' ? said : '')
  const fields = part.elements.filter(
    field => FIELD_ROLES.has(field.role) && counts(field) && !isOfOtherForm(field, pressed),
  )
  const entered = enteredIn(fields, reading)
  const boxes = fields.filter(field => isChecked(field) && (part.kind === 'row' || !isInSelectedRow(field)))

  // The nearest comes first: only where that says nothing, another page is about what led to it.
  const isSilent = part.lines.length === 0 && entered.length === 0
  const led = part.kind === 'row' || (opening?.isWholePage && !isSilent) ? [] : before
  const hasThing = part.kind === 'row' || led.some(({ label }) => label !== 'Selected')
  // What only its looks show to be selected has nothing to do with a form.
  const countsLooks = !isPurchase && part.kind !== 'form'
  const selected = hasThing ? [] : detail('Selected', selectedAround(pressed, countsLooks))
  // What else the page says has nothing to do with what is selected.
  const isBeside = part.kind === 'section' && selected.length > 0 && !isPurchase
  const words = isBeside || labelOf(pressed).includes(said) ? [] : detail(saidBy(part), said)
  // Below many words, nobody finds what is sent. Those of a purchase tell what it costs.
  const isMuch = !isPurchase && part.lines.length > MAX_SEEN
  // A menu may stand anywhere in the page's code.
  const title = titleOf((opened && opening && openerOf(opening)) || pressed)
  const own = [
    ...(labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)),
    ...(words.some(({ value }) => value.includes(title)) ? [] : detail('Page', title)),
    ...(isDataCell(pressed) ? detail('Cell', labelOfBox(pressed)) : []),
    ...detail('Menu', menuOf(pressed)),
    ...detail('Beside it', part.beside ?? ''),
    ...(isMuch ? [] : words),
    ...(isPurchase && !part.lines.some(part.kind === 'row' ? hasSum : isTotal)
      ? detail('The page’s total', totalOf(root, pressed, part.lines))
      : []),
    ...entered,
    ...detail('Ticked', boxes.map(labelOfBox).join(', ')),
    ...(part.kind === 'section' ? [] : detail('Chosen', chosenIn(part, chosen).join(', '))),
    ...detail('Files', files.join(', ')),
    ...(part.kind === 'section' && !hasThing && selected.length === 0
      ? detail('Open in the list', openIn(root))
      : []),
    // A row's own button is about that row, whatever is selected.
    ...(part.row ? detail(ALSO_SELECTED, selectedBeside(part.row)) : []),
    ...selected,
  ]
  const told = [...own, ...notIn(own, led), ...(isMuch ? words : [])]
  const earlier = detail('Entered before', earlierEntries(entries, reading, told, part.kind === 'row'))
  const isNamed = [...told, ...earlier].some(
    each => each.label !== 'Hint' && each.label !== 'Page' && !words.includes(each),
  )
  const unnamed = isNamed || !saysNothing(part, root) ? [] : [UNNAMED]
  return enteredFirst(entries, [...told, ...earlier, ...unnamed])
}

/** What stands in fields, each with what it is called. */
function enteredIn(
  fields: readonly SnapshotElement[],
  { firstTexts }: PageReading,
): readonly ApprovalDetail[] {
  const entered = fields.flatMap(field => [
    // In a long page of a wiki, nobody finds them.
    ...(isCredentialField(field)
      ? []
      : detail(CHANGED_LINES, changesSince(firstTexts.get(field.ref), field.text))),
    ...detail(labelOfField(field), contentOf(field)),
  ])
  return entered.filter(
    ({ label, value }, index) =>
      !entered.slice(0, index).some(other => other.label === label && saysSame(other.value, value)),
  )
}

/** What was told before and isn't told now, line by line. */
function notIn(
  told: readonly ApprovalDetail[],
  before: readonly ApprovalDetail[],
): readonly ApprovalDetail[] {
  const isNew = (line: string) => !told.some(({ value }) => value.includes(line.replace(/^[^:]*: /, '')))
  return before.flatMap(({ label, value }) => {
    const lines = value.split('\n').filter(isNew)
    return lines.length > 0 ? [{ label, value: lines.join('\n') }] : []
  })
}

/** What is dropped, where it was and where it goes: a mail into a folder, an appointment to another day. */
function describeMove(
  moved: SnapshotElement,
  onto: SnapshotElement,
  beside: string,
): readonly ApprovalDetail[] {
  const around = [moved, ...elementsAround(moved)]
  const isSelected = around.some(each => isSelectedRow(each) || looksSelected(each))
  const cell = around.slice(1).find(isDataCell)
  const nameOf = (element: SnapshotElement) =>
    isDataCell(element) ? labelOfCell(element) : labelOf(element) || shownText(element, 200)
  return [
    ...detail('What is moved', nameOf(moved)),
    ...(cell ? detail('Where from', nameOf(cell)) : detail('Beside it', beside)),
    ...detail('Where to', nameOf(onto)),
    // With one of the selected mails, the others go, too.
    ...(isSelected ? detail('Selected', selectedAround(moved, true)) : []),
  ]
}

function saidBy({ kind, lines }: OwnPart): string {
  if (kind === 'row') return 'Beside it'
  return kind === 'dialog' && lines.some(isQuestion) ? 'The page asks' : SAYS
}

const MAX_SUMMED = 12

/** The total of a purchase, with what stands above it: that is what it is the total of. */
function totalOf(root: SnapshotElement, pressed: SnapshotElement, said: readonly string[]): string {
  const leftOut = { isOut: (each: SnapshotElement) => each === pressed, isTold: () => false }
  const says = (element: SnapshotElement) => linesIn(element, leftOut)
  let total: SnapshotElement | undefined
  for (let each: SnapshotElement | undefined = root; each; ) {
    const parts: readonly SnapshotElement[] = each.content.filter(part => typeof part !== 'string')
    each = parts.findLast(part => says(part).some(isTotal))
    total = each ?? total
  }
  const summary = total && [...elementsAround(total)].find(each => says(each).length > 1)
  const lines = summary ? says(summary) : []
  const whole = lines.length > 0 && lines.length <= MAX_SUMMED ? lines : total ? says(total) : []
  return shortened(whole.filter(line => !said.includes(line)))
}

/** A single line is read as it stands. */
function changesSince(before: string | undefined, now: string): string {
  if (!before || !`${before}${now}`.includes('\n')) return ''
  const { gone, added } = changedLines(before, now)
  return [...gone.map(line => `− ${line}`), ...added.map(line => `+ ${line}`)].join('\n')
}

/** What a dialog or a page is about, such as the article that a button deletes. */
function titleOf(pressed: SnapshotElement): string {
  const dialog = [...elementsAround(pressed)].find(isDialog)
  if (dialog) return withoutIcons(dialog.name)
  const frame = frameOf(pressed)
  const isOfRow = rowsWithButtons()
  const isTitle = (each: SnapshotElement) =>
    each.role === 'heading' &&
    // It is the name of one thing among others.
    ![...elementsAround(each)].some(isOfRow) &&
    // Others write what stands in a mail.
    frameOf(each) === frame &&
    // There, it is the name of the site.
    ![...elementsAround(each)].some(({ role }) => role === 'banner')
  const root = [...elementsAround(pressed)].at(-1)
  const elements = root ? [...elementsIn(root)] : []
  const titles = elements.slice(0, elements.indexOf(pressed)).filter(isTitle)
  const title = titles.find(({ flags }) => flags.includes('level=1')) ?? titles.at(-1)
  return title ? labelOf(title) || shownText(title, 200) : ''
}

/** What a menu is called that a button holds: "Move to…", of which the menu lists only the folders. */
function menuOf(pressed: SnapshotElement): string {
  const outer = enclosingAction(pressed)
  if (!outer || !isTool(outer)) return ''
  const around = new Set<string | SnapshotElement>([pressed, ...elementsAround(pressed)])
  const before = outer.content.slice(
    0,
    outer.content.findIndex(part => around.has(part)),
  )
  const said = before.map(part => (typeof part === 'string' ? part : shownText(part)))
  return withoutIcons(said.join(' ')).trim()
}

/** The folder, feed or chapter that a page shows. */
function openIn(root: SnapshotElement): string {
  const open = [...elementsIn(root)].filter(
    each => each.role === 'treeitem' && each.flags.includes('selected'),
  )
  return open.map(labelOf).join(', ')
}

function frameOf(element: SnapshotElement): SnapshotElement | undefined {
  return [...elementsAround(element)].find(({ role }) => role === 'iframe')
}

/** Many a list of recipients keeps what it shows also in a field that nobody sees. */
function saysSame(one: string, other: string): boolean {
  const wordsIn = (text: string) => text.replace(/[\s\p{P}]+/gu, '')
  return wordsIn(one) === wordsIn(other)
}

/** Buttons and lists that a page draws itself, as they look when they are chosen. */
function chosenIn({ elements }: OwnPart, looks: readonly string[]): readonly string[] {
  const isChosen = (element: SnapshotElement) => {
    const { role, flags, parent } = element
    if (FIELD_ROLES.has(role) || (parent && FIELD_ROLES.has(parent.role))) return false
    if (['pressed', 'selected', 'checked'].some(flag => flags.includes(flag)))
      return role !== 'tab' && role !== 'row'
    return isAction(element) && looks.includes(labelOf(element).replace(/\s+/g, ' '))
  }
  return elements.filter(isChosen).map(element => withoutIcons(labelOf(element) || shownText(element, 80)))
}
