import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { elementsIn } from '../session/surroundings.ts'

/** A font draws them in place of their names: "access_time", "place". */
const ICON = /^[a-z\d_]+$/

/** Some libraries call a dialog by the first few words in it, whatever they are: "place Garden ...". */
export function isCutName({ role, name }: SnapshotElement): boolean {
  return role === 'dialog' && / \.{3}$/.test(name)
}

/** What an element is called without the icons and buttons in it: "Choir access_time 18:00", "Calendars New Calendar...". */
export function nameWithoutIcons(element: SnapshotElement): string {
  const isOther = ({ role, name }: SnapshotElement) =>
    (role === 'img' && ICON.test(name)) || (element.role === 'heading' && role === 'button' && name !== '')
  const others = [...elementsIn(element)].filter(isOther)
  const words = others.reduce((rest, { name }) => withoutLast(rest, name), labelOf(element))
  return withoutDrawnSigns(words) || labelOf(element)
}

/** "Close account" ends with the button that closes it: "Close account Close". */
function withoutLast(text: string, name: string): string {
  const at = ` ${text} `.lastIndexOf(` ${name} `)
  return at < 0 ? text : `${text.slice(0, at)}${text.slice(at + name.length)}`.replace(/\s+/g, ' ').trim()
}
