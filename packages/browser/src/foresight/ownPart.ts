import { isEditable, isTicked, labelOf } from '../consequence/fields.ts'
import { savesEntries } from '../consequence/isSaving.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { ASSURES, GRAVE } from '../consequence/words/index.ts'
import { isNamedRow } from '../session/actionsInMiddle.ts'
import { isWayOut } from '../session/callsOff.ts'
import { isMenu } from '../session/isMenu.ts'
import { isQuestion, isSentence } from '../session/isQuestion.ts'
import { partsAround } from '../session/partsAround.ts'
import { holderOf, menuIn, repeatedRow, rowAround } from '../session/rows.ts'
import { BETWEEN, textOfThing } from '../session/rowText.ts'
import { isAction, isField, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, enclosingAction, isDialog, partsIn } from '../session/surroundings.ts'
import { buttonsBeside } from './buttonsBeside.ts'
import { calendarEntry } from './calendarEntry.ts'
import { isTool } from './controls.ts'
import { isChecked } from './fieldContent.ts'
import { labelOfField } from './fieldLabel.ts'
import { formAround } from './formAround.ts'
import { hasOwnButtons } from './hasOwnButtons.ts'
import { sectionAround } from './sectionAround.ts'
import { isBarFor, isOfList, isSelectedRow } from './selectedRows.ts'
import { toldPart } from './toldPart.ts'

/** The part of a page to which a button belongs. */
export interface OwnPart {
  readonly kind: 'row' | 'dialog' | 'form' | 'section'
  /** What it says, in its own words. */
  readonly lines: readonly string[]
  /** Of much, what stands right beside the button, such as one event of a week. */
  readonly beside?: string
  /** What stands in a list between the heading and a form: "Bug 5" and "Bug 7", which it changes. */
  readonly above?: readonly string[]
  /** What it is a part of in its list, if it is a row. */
  readonly row?: SnapshotElement
  /** The part of the row that it works on, such as one event of a calendar's week. */
  readonly thing?: SnapshotElement
  /** No other row has the same button, so that its page may be about the thing, and the row hold only a menu. */
  readonly isAlone?: boolean
  /** Everything in it. */
  readonly elements: readonly SnapshotElement[]
}

/** More isn't seen at a glance to belong to the button. */
const MAX_SEEN = 120

type Test = (element: SnapshotElement) => boolean

interface Circumstances {
  readonly isFilled: Test
  readonly isPurchase: boolean
  /** The menu or bar that it stands in, if it was opened for something. */
  readonly opened?: SnapshotElement | undefined
  /** That is the menu of a right click, whose entries are no things. */
  readonly isRightClick?: boolean | undefined
}

/**
 * The row, dialog or form that a button stands in, else what stands under the nearest heading. Whatever the question
 * shows comes from there: elsewhere on a page, others may write what they like.
 */
export function ownPart(pressed: SnapshotElement, circumstances: Circumstances): OwnPart {
  const { isFilled, opened } = circumstances
  const around = elementsAround(pressed)
  const dialog = around.find(each => isDialog(each) && !isMenu(each))
  // What a press opened to write in says more than the row that it opened in, but may have rows of its own.
  const isWritten = (field: SnapshotElement) => isFilled(field) || isChecked(field)
  const form = opened && elementsIn(opened).some(isWritten) ? opened : undefined
  const row = rowOf(pressed, dialog, form, circumstances)
  if (row) return row
  const beside = buttonsBeside(pressed)
  // What others wrote in a chat, and what a tree of folders leads to, are no part of what stands beside them.
  const isBeside = (role: string) => (each: SnapshotElement) => each.role === role && !around.includes(each)
  const [isLog, isTree, isFoot] = [isBeside('log'), isBeside('tree'), isBeside('contentinfo')]
  // At the foot of each page stands who made the program.
  const isOut = (each: SnapshotElement) => beside.has(each) || isLog(each) || isFoot(each)
  if (dialog) return toldPart('dialog', dialog, isOut)
  if (opened) {
    const part = toldPart(form ? 'form' : 'section', form ?? opened, isOut)
    // Many a dialog doesn't call itself one, and may have a box to tick beside its question.
    return !part.elements.some(isFilled) && asksBefore(opened, pressed) ? { ...part, kind: 'dialog' } : part
  }
  const filled = formAround(pressed, isFilled)
  // Selected rows are told by themselves, and the others aren't meant.
  if (filled) {
    const isListed = (each: SnapshotElement) => isSelectedRow(each) || (each.role === 'row' && isOfList(each))
    const part = toldPart('form', filled, each => isOut(each) || isListed(each))
    return { ...part, above: listAbove(filled) }
  }
  const asking = askingPart(pressed)
  if (asking) return asking
  return sectionOf(pressed, each => isOut(each) || isTree(each), circumstances)
}

/** What stands around a button that belongs to no row, form or question. */
function sectionOf(
  pressed: SnapshotElement,
  isOut: (each: SnapshotElement) => boolean,
  { isPurchase }: Circumstances,
): OwnPart {
  const around = elementsAround(pressed)
  // Its fields choose what is shown, such as the page of a list.
  // Each row that has buttons of its own is another thing, but all of them are bought.
  const isOther = (each: SnapshotElement) => !isPurchase && !around.includes(each) && hasOwnButtons(each)
  const isElsewhere = (each: SnapshotElement) =>
    isOut(each) || isField(each) || isOther(each) || isBesidePage(each)
  const parts = partsIn(around.at(-1))
  const ends = parts.flatMap(({ box }) => (box ? box.x + box.width : []))
  // A folded console waits there.
  const isBesidePage = ({ box }: SnapshotElement) =>
    box !== null && ends.length > 0 && box.x >= Math.max(...ends)
  const only = onlyRow(pressed)
  if (only)
    return {
      kind: 'row',
      row: only,
      thing: only,
      lines: [textOfThing(only, pressed)],
      elements: elementsIn(only),
    }
  const section = sectionAround(pressed, isElsewhere)
  // One without a name is known only by what stands beside it.
  const isSeen = labelOf(pressed) !== '' && section.lines.join('').length <= MAX_SEEN
  if (isSeen || isTool(pressed)) return section
  // What else can be pressed there says nothing of the thing: "Edit", "Copy".
  const actions = new Set(section.elements.filter(isAction).map(each => normalizeLabel(labelOf(each))))
  const isTelling = (lines: readonly string[]) =>
    lines.some(line => line.split(BETWEEN).some(piece => !actions.has(normalizeLabel(piece))))
  const nearest =
    around
      .map(each => toldPart('section', each, isElsewhere).lines)
      .find(isTelling)
      ?.join(BETWEEN) ?? ''
  const whole = section.lines.join(BETWEEN)
  const isPart = nearest !== whole && nearest.length < Math.max(MAX_SEEN / 2, whole.length / 3)
  return isPart ? { ...section, beside: nearest } : section
}

/** The row that a button works on, if that says anything and nothing to write in stands nearer. */
function rowOf(
  pressed: SnapshotElement,
  dialog: SnapshotElement | undefined,
  form: SnapshotElement | undefined,
  { isFilled, opened, isRightClick }: Circumstances,
): OwnPart | undefined {
  const around = elementsAround(pressed)
  // A part of a mail that opens as a whole belongs to that; a menu only hangs on the button that opened it.
  const outer = enclosingAction(pressed)
  const row = rowAround(pressed) ?? (outer && (isTool(outer) || hangsOn(outer, pressed)) ? undefined : outer)
  if (!row || isFootOfForm(row, pressed, isFilled) || isBarFor(row, pressed)) return undefined
  if (isRightClick && opened && around.includes(opened)) return undefined
  if (form && around.indexOf(form) <= around.indexOf(row)) return undefined
  if (dialog && around.indexOf(dialog) < around.indexOf(row)) return undefined
  const thing = calendarEntry(pressed, row) ?? row
  const isAlone = row !== outer && row !== repeatedRow(pressed)
  const menu = isAlone ? menuIn(row, pressed) : undefined
  const text = textOfThing(thing, menu ?? pressed)
  // The label of a box stands beside it, and a row of a form only says what its field or value is for.
  const isCaption =
    (isEditable(pressed) && text.split(BETWEEN)[0] === labelOfField(pressed)) || /^[^:：]+[:：]$/.test(text)
  const said = text === labelOf(pressed) || isCaption ? '' : text
  if (!said && !menu) return undefined
  const lines = said ? [said] : []
  return { kind: 'row', row, thing, isAlone, lines, beside: holderOf(row), elements: elementsIn(thing) }
}

/** The only entry of a list, beside which no other has the same button: as high as a row, it says something and has no heading. */
function onlyRow(pressed: SnapshotElement): SnapshotElement | undefined {
  const nearest = elementsAround(pressed).find(each => textOfThing(each, pressed) !== '')
  const isHead = nearest && elementsIn(nearest).some(({ role }) => role === 'heading')
  // "All reconciled!" tells how things are.
  const isNews = nearest !== undefined && textOfThing(nearest, pressed).endsWith('!')
  // The main part of a page may be as small.
  return nearest?.role === 'generic' && !isHead && !isNews && isNamedRow(nearest) ? nearest : undefined
}

/** Whether a part of the page asks something above a button. Below, it may answer what people often ask. */
function asksBefore(part: SnapshotElement, pressed: SnapshotElement): boolean {
  const elements = elementsIn(part)
  const above = [part, ...elements.slice(0, elements.indexOf(pressed))]
  const texts = above.flatMap(({ name, content }) => [name, ...content])
  return texts.some(text => typeof text === 'string' && isQuestion(text))
}

/** The part of a page that only asks about a deed, as dialogs do elsewhere. What others wrote in a mail may ask anything. */
function askingPart(pressed: SnapshotElement): OwnPart | undefined {
  const isYes = ASSURES(labelOf(pressed))
  // What a group of fields is called is the page's own question, and "Yes" its answer.
  const isAnsweredIn = (part: SnapshotElement, line: string) =>
    isYes && elementsIn(part).some(({ role, name }) => role === 'group' && name === line)
  const asks = (part: SnapshotElement) => (line: string) =>
    isQuestion(line) &&
    isSentence(line) &&
    (GRAVE(line) || isAnsweredIn(part, line) || namesButton(part, line))
  const parts = [...partsAround(pressed)]
  const found = parts.find(({ text, element }) => text.split('\n').some(asks(element)))
  // What else can be answered says nothing of the thing.
  const isAnswer = (each: SnapshotElement) => each.role === 'button' || isWayOut(each)
  return found?.fields.every(isTicked) ? toldPart('dialog', found.element, isAnswer) : undefined
}

/** "Tom wants to connect. Add this device?" is answered by "Add device", or by what stands beside that. */
function namesButton(part: SnapshotElement, line: string): boolean {
  const [asked = ''] = line.match(/[^.!?]+[?？]/g)?.slice(-1) ?? []
  const words = wordsOf(asked)
  const isNamed = (label: readonly string[]) => label.length > 0 && label.every(word => words.includes(word))
  return elementsIn(part).some(each => each.role === 'button' && isNamed(wordsOf(labelOf(each))))
}

/** Whether a row only holds "Save", below those that one writes in: old pages lay out their forms in a table. */
function isFootOfForm(row: SnapshotElement, pressed: SnapshotElement, isFilled: Test): boolean {
  const others = partsIn(row.parent).filter(part => part !== row)
  return (
    row.role === 'row' &&
    savesEntries(labelOf(pressed)) &&
    !elementsIn(row).some(isField) &&
    others.some(part => elementsIn(part).some(isFilled))
  )
}

/** A longer one isn't read before a decision. */
const MAX_ABOVE = 10

function listAbove(form: SnapshotElement): readonly string[] {
  const boxes = [form, ...elementsAround(form)]
  const box = boxes.find(each => each.parent && each.parent.content[0] !== each)
  const beside = box?.parent?.content ?? []
  const [head, list] = beside.slice(0, box && beside.indexOf(box)).slice(-2)
  if (typeof head !== 'object' || head.role !== 'heading' || typeof list !== 'object' || list.role !== 'list')
    return []
  const items = partsIn(list)
  // Links alone are a menu.
  const isTold = ({ content }: SnapshotElement) =>
    content.some(part => (typeof part === 'string' ? /\p{L}/u.test(part) : !isAction(part)))
  const lines = items.map(item => shownText(item, MAX_SEEN))
  return items.length <= MAX_ABOVE && items.every(isTold) ? lines : []
}

/** Whether a menu stands between them, which pages put into the button that opens it, too. */
function hangsOn(button: SnapshotElement, pressed: SnapshotElement): boolean {
  const around = elementsAround(pressed)
  return around.slice(0, around.indexOf(button)).some(({ role }) => role === 'menu')
}
