import { labelOf } from '../consequence/fields.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { GOES_ON } from '../consequence/words/index.ts'
import { FIELD_ROLES, type SnapshotElement, shownText } from '../session/ariaSnapshot.ts'
import { elementsAround, elementsIn, isQuestion } from '../session/surroundings.ts'
import { isHidden } from './fieldContent.ts'
import { labelOfField } from './fieldLabel.ts'
import { isHelp, withoutMark } from './fieldName.ts'
import type { OwnPart } from './ownPart.ts'
import { holdsField } from './tablePlace.ts'

/** A longer text explains something. */
const MAX_CAPTION = 100

/** What stands above all fields of a form: "Copy table to". Without it, nobody would know what "Go" does there. */
export function captionOf({ kind, elements }: OwnPart, pressed: SnapshotElement): string {
  const choice = kind === 'row' ? '' : captionOfChoice(pressed)
  if (choice) return choice
  if (kind !== 'form' || !GOES_ON(normalizeLabel(labelOf(pressed)))) return ''
  const first = elements.find(each => FIELD_ROLES.has(each.role) && !isHidden(each))
  const inside = first ? [first, ...elementsAround(first)] : []
  const around = new Set(elementsAround(pressed))
  const known = new Set([elements[0]?.parent, ...elements])
  for (const each of inside.filter(part => around.has(part) && known.has(part))) {
    if (each.role === 'group' && each.name) return captionIn(each.name)
    const start = each.content.findIndex(part => typeof part !== 'string' && inside.includes(part))
    const before = each.content.slice(0, start)
    // The heads of a table name its columns.
    const isOther = (part: SnapshotElement) => holdsField(part) || holdsHead(part)
    if (before.some(part => typeof part !== 'string' && isOther(part))) return ''
    const isOut = (part: SnapshotElement) => isHelp(part) || part.role === 'button'
    const said = shownText({ ...each, content: before }, MAX_CAPTION + 1, isOut)
    if (said && first && withoutMark(said) !== labelOfField(first)) return captionIn(said)
  }
  return ''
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
    group.content.every(part => typeof part !== 'string' && part.role === role && labelOf(part) !== '')
  // Its text may have a box of its own.
  const [text, ...more] = typeof before === 'object' ? before.content : [before]
  return isChoice && typeof text === 'string' && more.length === 0 ? captionIn(text) : ''
}

function holdsHead(part: SnapshotElement): boolean {
  return [part, ...elementsIn(part)].some(({ role }) => role === 'columnheader')
}

function captionIn(text: string): string {
  return text.length > MAX_CAPTION || isQuestion(text) ? '' : withoutMark(text)
}
