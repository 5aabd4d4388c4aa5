import { expect, it } from 'vitest'
import { page } from '../testing/page.ts'
import { PressChain } from './PressChain.ts'

it('knows for what a mere box was opened, also once its menu is closed and the user was asked about that', () => {
  const list = '- main [ref=e1]:\n  - generic [ref=e2]: Letters\n  - generic [ref=e3]: Photos'
  const menu = page(`${list}\n- list [ref=e4]:\n  - link "Limit…" [ref=e5]`)
  const chain = new PressChain()
  chain.press(page(list).elements.get('e2'), page(list), { isRightClick: true })
  chain.press(menu.elements.get('e5'), menu, { isConsequential: true })
  const box = page(`${list}\n- generic [ref=e6]:\n  - textbox "Limit" [ref=e7]\n  - button "Apply" [ref=e8]`)
  const apply = box.elements.get('e8')
  expect(apply && chain.openingOf(apply, box)?.press.element?.ref).toBe('e5')
})

const row = (name: string, ref: string) => `  - row [ref=${ref}0]:
    - cell "${name}" [ref=${ref}1]
    - button "…" [ref=${ref}2]`
const LIST = `- main [ref=e1]:\n  - button "Delete" [ref=e2]\n${row('Mia', 'e3')}\n${row('Tom', 'e4')}`
const MENU = '- menu [ref=e60]:\n  - menuitem "Delete entry" [ref=e61]'
/** A menu that the page makes of boxes, and its way back from there. */
const BOXES = `${LIST}\n- generic [ref=e60]:\n  - button "Delete entry" [ref=e61]`

/** Whose row the menu is, after each of these was pressed on the page as it was then. */
function owner(outline: string, ...presses: readonly (readonly [outline: string, ref: string])[]) {
  const chain = new PressChain()
  for (const [before, ref] of presses) {
    const reading = page(before)
    chain.press(reading.elements.get(ref), reading)
  }
  const reading = page(outline)
  const element = reading.elements.get('e61')
  return element && chain.openingOf(element, reading)?.press.element?.ref
}

it('knows which press opened a menu', () => {
  expect(owner(MENU, [LIST, 'e42'])).toBe('e42')
  expect(owner(BOXES, [LIST, 'e42'])).toBe('e42')
  // The next row's button opens the same menu again, for that row.
  expect(owner(BOXES, [LIST, 'e32'], [BOXES, 'e42'])).toBe('e42')
  // A press in the menu opens what belongs to the menu.
  expect(owner(BOXES, [LIST, 'e32'], [BOXES, 'e60'])).toBe('e32')
  expect(owner(BOXES, [BOXES, 'e42'])).toBeUndefined()
})

it('knows whose part stays unfolded below its name while another one is pressed', () => {
  const list = (part: string) =>
    page(`- list [ref=e1]:
  - generic [ref=e2]:
    - button "Taxes"${part && ' [expanded]'} [ref=e3]${part}
  - button "Holidays" [ref=e4]`)
  const [folded, open] = [list(''), list('\n    - generic [ref=e5]:\n      - button "Edit" [ref=e6]')]
  const chain = new PressChain()
  chain.press(folded.elements.get('e3'), folded)
  chain.press(open.elements.get('e4'), open)
  const edit = open.elements.get('e6')
  expect(edit && chain.openingOf(edit, open)?.press.element?.name).toBe('Taxes')
})

it('takes a button for what it was that the page draws anew', () => {
  const anew = LIST.replace('e2]', 'e61]')
  expect(owner(anew, [LIST, 'e42'])).toBeUndefined()
  expect(owner(anew.replace('"Delete"', '"Delete now"'), [LIST, 'e42'])).toBeUndefined()
})

it('takes "Save" for a part of its form that only shows once a dialog has taken something out there', () => {
  const form = (more: string) => page(`- main [ref=e1]:\n  - textbox "Name" [ref=e2]: Evening\n${more}`)
  const lamp =
    '  - list [ref=e3]:\n    - listitem [ref=e4]:\n      - text: Lamp\n      - button "Delete" [ref=e5]'
  const asked = form(`${lamp}\n- dialog "Sure?" [ref=e6]:\n  - button "Delete" [ref=e7]`)
  const now = form('  - generic [ref=e8]:\n    - button "Save" [ref=e9]\n    - button "Cancel" [ref=e10]')
  const [chain, before, save] = [new PressChain(), form(lamp), now.elements.get('e9')]
  chain.press(before.elements.get('e5'), before)
  chain.press(asked.elements.get('e7'), asked)
  chain.see(now)
  expect(save && chain.openingOf(save, now)).toBeUndefined()
})

it('takes no lone button that an order shows once it has been offered for one that the offer opened', () => {
  const order = (button: string) =>
    page(`- main [ref=e1]:\n  - textbox "Party" [ref=e2]: Choir\n  - group [ref=e3]:${button}`)
  const [draft, offer] = [
    order('\n    - button "Quote" [ref=e4]'),
    order('\n    - cell [ref=e5]:\n      - button "Confirm" [ref=e6]'),
  ]
  const chain = new PressChain()
  chain.press(draft.elements.get('e4'), draft, { isConsequential: true })
  chain.see(offer)
  const confirm = offer.elements.get('e6')
  expect(confirm && chain.openingOf(confirm, offer)).toBeUndefined()
})

it('takes no button of a dialog for opened by what was pressed there after a list had lain over it', () => {
  const dialog = (save: string) => `- dialog [ref=e1]:
  - combobox [ref=e2]: info
  - button "Add" [ref=e3]
  - generic [ref=e4]:
    - button "Save" [ref=${save}]`
  const list = page(`${dialog('e5')}\n- listbox [ref=e6]:\n  - option "warn" [ref=e7]`)
  const after = page(dialog('e8'))
  const chain = new PressChain()
  chain.press(list.elements.get('e7'), list)
  chain.press(after.elements.get('e3'), after)
  const save = after.elements.get('e8')
  expect(save && chain.openingOf(save, after)?.part.ref).not.toBe('e8')
})
