import { isSearchField, labelOf } from '../consequence/fields.ts'
import { questionAround, speakingPart } from '../session/partsAround.ts'
import { isRow, rowAround } from '../session/rows.ts'
import { formOf, isAction, isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog, pageAround } from '../session/surroundings.ts'
import { frameOf } from './pageTitle.ts'
import { isInSelectedRow, looksSelected } from './selectedRows.ts'

/**
 * The part of the page with all that the pressed button's form sends. Lists are often one large form, and pages do
 * without: there it is the nearest part in which something was entered, unless a question stands nearer.
 */
export function formAround(
  pressed: SnapshotElement,
  isFilled: (field: SnapshotElement) => boolean,
): SnapshotElement | undefined {
  const form = formOf(pressed)
  const own = form
    ? elementsIn(pageAround(pressed)).filter(each => !isOnOrOff(each) && formOf(each) === form)
    : []
  const sent = own.filter(isFilled)
  if (sent.length > 0 && !own.some(isInSelectedRow)) {
    return elementsAround(pressed).find(each => {
      const inside = new Set(elementsIn(each))
      return sent.every(field => inside.has(field))
    })
  }
  const asking = questionAround(pressed) ? speakingPart(pressed)?.element : undefined
  for (const each of elementsAround(pressed)) {
    const inside = elementsIn(each)
    const filled = inside.filter(isFilled)
    // Beside a list of which some rows are selected, or a field to search it, one only chooses how much of it shows.
    const isSearched = ({ parent }: SnapshotElement) => parent?.content.some(isSearchPart) === true
    const isView =
      filled.every(({ role, parent }) => role === 'combobox' && parent !== pressed.parent) &&
      (filled.every(isSearched) || inside.some(part => isInSelectedRow(part) || looksSelected(part)))
    if (filled.length > 0) return isView ? undefined : withBoxesBeside(each)
    // A question beside what was entered is about that.
    if ((each === asking && rowAround(pressed)) || isDialog(each)) return undefined
  }
  return undefined
}

function isSearchPart(part: string | SnapshotElement): boolean {
  return typeof part !== 'string' && isSearchField(part)
}

/** What can be ticked beside a form, and has no other button, goes with it: "Only for us". */
function withBoxesBeside(form: SnapshotElement): SnapshotElement {
  let whole = form
  for (const each of elementsAround(form)) {
    if (isRow(each) || isDialog(each)) break
    const known = new Set([whole, ...elementsIn(whole)])
    const beside = elementsIn(each).filter(other => !known.has(other))
    // Those of a list select its rows.
    const boxes = beside.filter(box => isOnOrOff(box) && !elementsAround(box).some(isRow))
    const isLabel = ({ role, text }: SnapshotElement) =>
      role === 'generic' && boxes.some(({ name }) => name === text)
    if (beside.some(other => isAction(other) && !isOnOrOff(other) && !isLabel(other))) break
    if (boxes.length > 0) whole = each
  }
  return whole
}

/** A page within the page sends by its own button what is entered there, and without one, it is the text of a mail. */
export function isOfOtherForm(field: SnapshotElement, pressed: SnapshotElement): boolean {
  const [own, other] = [formOf(pressed), formOf(field)]
  const frame = frameOf(field)
  const isSentThere =
    frame !== undefined &&
    frame !== frameOf(pressed) &&
    elementsIn(frame).some(each => each.role === 'button' && labelOf(each) !== '')
  return isSentThere || (own !== undefined && other !== undefined && own !== other)
}

export function isOfSameForm(field: SnapshotElement, pressed: SnapshotElement): boolean {
  const own = formOf(pressed)
  return own !== undefined && own === formOf(field)
}
