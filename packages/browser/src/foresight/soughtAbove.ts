import { isEditable } from '../consequence/fields.ts'
import { rowAround } from '../session/rows.ts'
import { isSaidBy } from '../session/rowText.ts'
import { isTab, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn } from '../session/surroundings.ts'
import { isOfOtherForm } from './formAround.ts'
import type { Scene } from './Scene.ts'
import { endsOf } from './thingInPath.ts'

/**
 * Whose page it is that is only called "User rights": a name that was entered in another form to find it, or that ends its
 * address, and that the page repeats above the button: "Changing the groups of Ben".
 */
export function soughtAbove({ asked: { pressed }, reading, title }: Scene): string {
  const elements = elementsIn(reading.root)
  const above = elements.slice(0, Math.max(0, elements.indexOf(pressed)))
  const fields = above.filter(each => isEditable(each) && each.text !== '' && isOfOtherForm(each, pressed))
  const isName = (text: string) => /^\p{L}/u.test(text) && !isSaidBy(title, text)
  const sought = [...fields.map(({ text }) => text), ...endsOf(reading.address)].filter(isName)
  const start = above.findLastIndex(({ role, name }) => role === 'heading' && isSaidBy(title, name))
  const saysIt = (each: SnapshotElement, name: string) =>
    (each.name === name || each.text === name) && !isEditable(each) && !isTab(each) && !rowAround(each)
  return sought.find(name => above.slice(start + 1).some(each => saysIt(each, name))) ?? ''
}
