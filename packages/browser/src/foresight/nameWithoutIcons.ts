import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { BETWEEN } from '../session/rowText.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'

/** A font draws them in place of their names: "access_time", "place". */
const ICON = /^[a-z\d_]+$/

const MAX_NAME = 200

/** Some libraries call a dialog by the first few words in it, whatever they are: "place Garden ...". */
export function isCutName({ role, name }: SnapshotElement): boolean {
  return role === 'dialog' && / \.{3}$/.test(name)
}

/** "Modal dialog" only says what it is, to those who can't see it. */
export function saysOnlyRole({ role, name }: SnapshotElement): boolean {
  return role === 'dialog' && /^(?:modal|pop-?up)?\s*(?:dialog|window|modal)$/i.test(name)
}

/** What an element is called without the icons and buttons in it: "Choir access_time 18:00", "Calendars New Calendar...". */
export function nameWithoutIcons(element: SnapshotElement): string {
  const own = textOfBar(element)
  if (own) return own
  const isOther = (each: SnapshotElement) =>
    (each.role === 'img' && ICON.test(each.name)) || (element.role === 'heading' && isButton(each))
  const others = elementsIn(element).filter(isOther)
  const words = others.reduce((rest, { name }) => withoutLast(rest, name), labelOf(element))
  return withoutDrawnSigns(words) || labelOf(element)
}

/** With several buttons, a heading is the bar of its page, and its name all that stands there without blanks. */
export function textOfBar(heading: SnapshotElement): string {
  if (heading.role !== 'heading' || elementsIn(heading).filter(isButton).length < 2) return ''
  const holdsButton = (each: SnapshotElement) => [each, ...elementsIn(each)].some(isButton)
  // It may be a button as a whole, which unfolds what stands below and holds the others.
  const isInner = (each: SnapshotElement) => isButton(each) && !elementsIn(each).some(isButton)
  const textsIn = ({ content }: SnapshotElement): readonly string[] =>
    content.flatMap(each => (typeof each === 'string' ? each : isInner(each) ? [] : textsIn(each)))
  return shownText(heading, MAX_NAME, holdsButton) || [...new Set(textsIn(heading))].join(BETWEEN)
}

function isButton({ role, name }: SnapshotElement): boolean {
  return role === 'button' && name !== ''
}

/** "Close account" ends with the button that closes it: "Close account Close". */
function withoutLast(text: string, name: string): string {
  const at = ` ${text} `.lastIndexOf(` ${name} `)
  return at < 0 ? text : `${text.slice(0, at)}${text.slice(at + name.length)}`.replace(/\s+/g, ' ').trim()
}
