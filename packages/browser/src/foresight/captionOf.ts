import { labelOf } from '../consequence/fields.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { GOES_ON } from '../consequence/words/index.ts'
import { isWayOut } from '../session/callsOff.ts'
import { isQuestion } from '../session/isQuestion.ts'
import { isField, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { isHidden } from './fieldContent.ts'
import { labelOfField } from './fieldLabel.ts'
import { withoutMark } from './fieldName.ts'
import { isOfOtherForm } from './formAround.ts'
import type { OwnPart } from './ownPart.ts'
import { holdsField } from './tablePlace.ts'

/** A longer text explains something. */
const MAX_CAPTION = 100

const TABLE = /^(?:table|rowgroup)$/

/**
 * What stands above all fields of a form: "Copy table to". Without it, nobody would know what "Go" does there, nor on which printer
 * "Set users" does so if its page is called the same.
 */
export function captionOf({ kind, elements }: OwnPart, pressed: SnapshotElement, title = ''): string {
  const choice = kind === 'row' ? '' : captionOfChoice(pressed)
  if (choice) return choice
  // "Deactivate now" in "Deactivate tracking for members"
  const [group] = elementsAround(pressed)
  if (kind === 'section' && group?.role === 'group') return captionIn(group.name)
  const name = normalizeLabel(labelOf(pressed))
  if (kind !== 'form' || !(GOES_ON(name) || (title && name === normalizeLabel(title)))) return ''
  const fields = elements.filter(each => isField(each) && !isHidden(each))
  const [first] = fields
  const inside = first ? [first, ...elementsAround(first)] : []
  const around = new Set(elementsAround(pressed))
  const known = new Set(elements)
  // The rows of a form may fill a table, and its title stands above that.
  for (let each = elements[0]?.parent; each; each = TABLE.test(each.role) ? each.parent : undefined)
    known.add(each)
  for (const each of inside.filter(part => around.has(part) && known.has(part))) {
    if (each.role === 'group' && each.name) return captionIn(each.name)
    const start = each.content.findIndex(part => typeof part !== 'string' && inside.includes(part))
    const before = each.content.slice(0, start)
    // The heads of a table name its columns.
    const isOther = (part: SnapshotElement) => holdsField(part) || holdsHead(part)
    if (before.some(part => typeof part !== 'string' && isOther(part))) return ''
    const isOut = (part: SnapshotElement) => part.role === 'button'
    const said = shownText({ ...each, content: before }, MAX_CAPTION + 1, isOut)
    if (said && first && withoutMark(said) !== labelOfField(first)) return captionIn(said)
  }
  // The button may stand below the group of all fields.
  const holdsAll = (part: SnapshotElement) => {
    const held = new Set(elementsIn(part))
    return fields.every(field => held.has(field))
  }
  const whole = inside.find(part => part.role === 'group' && part.name && known.has(part) && holdsAll(part))
  return whole ? captionIn(whole.name) : ''
}

/** What stands above the fields right beside a button that asks before it does anything, such as "Remove selected accounts". */
export function captionBeside(button: SnapshotElement): string {
  const beside = elementsAround(button).find(each => elementsIn(each).some(isField))
  const elements = beside ? elementsIn(beside) : []
  const isOfForm = !elements.some(each => isField(each) && isOfOtherForm(each, button))
  return isOfForm ? captionOf({ kind: 'form', lines: [], elements }, button) : ''
}

/** What stands right before several buttons of which one is chosen: "Budget month: Previous, Current, Following". */
function captionOfChoice({ role, parent: group }: SnapshotElement): string {
  if (!group) return ''
  const beside = group.parent?.content ?? []
  const before = beside[beside.indexOf(group) - 1]
  const isChoice =
    role === 'button' &&
    /^(?:group|generic)$/.test(group.role) &&
    group.content.length > 1 &&
    group.content.every(part => typeof part !== 'string' && part.role === role && labelOf(part) !== '') &&
    // What "OK" and "Cancel" stand below is to be agreed to.
    !elementsIn(group).some(isWayOut)
  // Its text may have a box of its own. What is written in a field calls nothing.
  const [text, ...more] = typeof before === 'object' ? before.content : [before]
  const isWritten = typeof before === 'object' && holdsField(before)
  return isChoice && !isWritten && typeof text === 'string' && more.length === 0 ? captionIn(text) : ''
}

function holdsHead(part: SnapshotElement): boolean {
  return [part, ...elementsIn(part)].some(({ role }) => role === 'columnheader')
}

function captionIn(text: string): string {
  return text.length > MAX_CAPTION || isQuestion(text) ? '' : withoutMark(text)
}
