import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { type SnapshotElement, shownText } from '../session/ariaSnapshot.ts'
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
  const isButton = ({ role, name }: SnapshotElement) => role === 'button' && name !== ''
  const isOther = (each: SnapshotElement) =>
    (each.role === 'img' && ICON.test(each.name)) || (element.role === 'heading' && isButton(each))
  // With several buttons, a heading is the bar of its page, and its name all that stands there without blanks.
  const isBar = element.role === 'heading' && elementsIn(element).filter(isButton).length > 1
  const holdsButton = (each: SnapshotElement) => [each, ...elementsIn(each)].some(isButton)
  const own = isBar ? shownText(element, MAX_NAME, holdsButton) : ''
  if (own) return own
  const others = elementsIn(element).filter(isOther)
  const words = others.reduce((rest, { name }) => withoutLast(rest, name), labelOf(element))
  return withoutDrawnSigns(words) || labelOf(element)
}

/** "Close account" ends with the button that closes it: "Close account Close". */
function withoutLast(text: string, name: string): string {
  const at = ` ${text} `.lastIndexOf(` ${name} `)
  return at < 0 ? text : `${text.slice(0, at)}${text.slice(at + name.length)}`.replace(/\s+/g, ' ').trim()
}
