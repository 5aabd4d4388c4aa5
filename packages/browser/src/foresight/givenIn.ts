import { labelOf } from '../consequence/fields.ts'
import { namesColumns } from '../session/rows.ts'
import { isSaidBy } from '../session/rowText.ts'
import { isChanged, isOn, isOnOrOff, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, pageAround } from '../session/surroundings.ts'
import type { TakenRow } from '../session/TakenRow.ts'
import { aside, type Details, detail } from './detail.ts'
import { labelOfBox } from './fieldLabel.ts'
import { SAYS } from './openedFrom.ts'
import { isEntering, type Scene } from './Scene.ts'
import { isInSelectedRow } from './selectedRows.ts'
import { sentBoxes } from './sentBoxes.ts'
import { CHANGED_LINES } from './sentFields.ts'
import { hasSum, isTotal } from './sums.ts'
import { totalOf } from './totalOf.ts'

/** What was entered and chosen for the step, and what it costs. */
export function givenIn(scene: Scene): Details {
  const { asked, reading, part, boxes, choices, sent, hasOther, isDeleting, isForOther, taken, selected } =
    scene
  const { pressed, isPurchase } = asked
  const isRow = part.kind === 'row'
  const isPriced =
    part.lines.some(isRow ? hasSum : isTotal) ||
    sent.entered.some(({ label, value }) => isTotal(`${label}: ${value}`))
  // A setting of a dialog stands in a row of its own, too.
  const isSetting = part.kind === 'dialog' && selected.length === 0
  // With rows selected, a tick that was taken away only chose among them.
  const isOfRow = (box: SnapshotElement) => isRow && !part.lines.some(line => isSaidBy(line, labelOfBox(box)))
  const selectsRows = (box: SnapshotElement) =>
    isInSelectedRow(box) || (selected.length > 0 && elementsAround(box).some(namesColumns))
  const isTold = (box: SnapshotElement) =>
    isOfRow(box) || isSetting || !(isOn(box) ? selectsRows(box) : selected.length > 0)
  // Around a file, or in the form of what is deleted, the rest only stands there as it always did.
  const hasEntries = sent.hasNew || hasOther || isDeleting
  // What was entered beside it says the same.
  const isSaid = (box: SnapshotElement) => !isOn(box) && asked.unticked?.has(box.ref) === true
  const told = boxes.filter(isTold)
  const sentOnes = [
    ...sentBoxes(
      told.filter(box => !isSaid(box)),
      hasEntries,
    ),
    ...aside(sentBoxes(told.filter(isSaid), true)),
  ]
  const ticked = isEntering(asked) || isForOther ? aside(sentOnes) : sentOnes
  const given = [
    ...(isPurchase && !isPriced
      ? detail('The page’s total', totalOf(reading.root, pressed, part.lines))
      : []),
    ...putOffIn(scene),
    ...takenOut(taken),
    ...broughtIn(scene),
    // The fields may have held the same before.
    ...(!sent.hasNew && boxes.some(isChanged) ? [...ticked, ...sent.entered] : [...sent.entered, ...ticked]),
    ...choices.told,
    ...detail('Files', reading.files.join(', ')),
    ...detail('Uploaded', uploadedFor(scene).join(', ')),
  ]
  // What only stands there comes last.
  return [...given.filter(({ folds }) => !folds), ...given.filter(({ folds }) => folds)]
}

/** "Unignore: vm" doesn't read as if that were gone for good. */
function takenOut(taken: readonly TakenRow[]): Details {
  const deedOf = ({ deed = 'Taken out' }: TakenRow) => deed
  return [...new Set(taken.map(deedOf))].flatMap(deed => {
    const rows = taken.filter(row => deedOf(row) === deed)
    return detail(deed, rows.map(({ told }) => told).join('\n'))
  })
}

/** What "Recover draft" put into a text may differ from what is saved, though nobody has changed it since. */
function broughtIn({ asked: { bringer }, sent }: Scene): Details {
  if (!bringer) return []
  const texts = [...sent.entered, ...sent.standing].map(({ value }) => value)
  const shown = changesShownAround(bringer)
  const isHere = shown.some(line => line.startsWith('+') && texts.some(text => text.includes(line.slice(2))))
  const isChanged = sent.entered.some(({ label }) => label === CHANGED_LINES)
  if (isHere) return detail(isChanged ? 'Saves, too' : CHANGED_LINES, shown.join('\n'))
  return isChanged ? detail('Saves, too', `all else that “${labelOf(bringer)}” brought`) : []
}

/** The lines that the page of a button shows as gone or new, each in a cell behind its sign, as wikis do. */
function changesShownAround(button: SnapshotElement): readonly string[] {
  const rows = elementsIn(pageAround(button)).filter(({ role }) => role === 'row')
  return rows.flatMap(({ content }) => {
    const cells = content
      .filter(part => typeof part !== 'string')
      .map(cell => shownText(cell, MAX_LINE) || labelOf(cell))
    return cells.flatMap((text, index) => {
      const sign = SIGNS.get(cells[index - 1] ?? '')
      return sign && text ? `${sign} ${text}` : []
    })
  })
}

const MAX_LINE = 500

const SIGNS: ReadonlyMap<string, string> = new Map([
  ['+', '+'],
  ['-', '−'],
  ['−', '−'],
])

/** Many a page takes a file at once, and only lists it until the rest is sent. It may be taken out there again. */
function uploadedFor({ asked: { uploaded = [], opensMenu }, part, reading }: Scene): readonly string[] {
  if (uploaded.length === 0 || opensMenu || part.kind === 'row') return []
  const shown = [...reading.elements.values()].flatMap(each => [labelOf(each), each.text]).join('\n')
  return uploaded.filter(file => !reading.files.includes(file) && shown.includes(file))
}

/** What was pressed on the way, and may count though the page doesn't show it. */
export const PRESSED_BEFORE = 'Pressed before'

/** What a page may do only now that it is saved, each with its thing. */
function putOffIn({ asked, describe, part }: Scene): Details {
  const { putOff = [], unseen = [], opening, opensMenu, pressed } = asked
  if (opensMenu) return []
  const leading = new Set<SnapshotElement | undefined>([pressed])
  for (let each = opening; each; each = each.press.opening) leading.add(each.press.element)
  const lines = putOff.flatMap(({ element, reading, opening, entries }) => {
    // What was ticked is told as such.
    if (!element || leading.has(element) || isOnOrOff(element)) return []
    const step = { pressed: element, isPurchase: false, isKey: false, opening, entries }
    const [thing] = describe(step, reading).filter(({ label }) => !['Page', 'Hint', SAYS].includes(label))
    return [labelOf(element), ...(thing?.value.split('\n').slice(0, 1) ?? [])].join(': ')
  })
  const isTold = (element: SnapshotElement) => putOff.some(press => press.element?.ref === element.ref)
  const drawn = unseen.filter(each => each !== pressed && !isTold(each)).map(labelOf)
  const told = detail(PRESSED_BEFORE, [...lines, ...(drawn.length > 0 ? [drawn.join(', ')] : [])].join('\n'))
  return part.kind === 'form' || part.kind === 'section' ? told : aside(told)
}
