import { expect, it } from 'vitest'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { fieldVerdict, typingVerdict } from '../consequence/classifyEntry.ts'
import { classifyKey } from '../consequence/classifyKey.ts'
import { type PageReading, readingOf } from './PageReading.ts'
import { PressChain } from './PressChain.ts'

/** Bookings in a table that its page draws, with a row above them for new ones. */
function bookings(notes: string, added = 'Add' as string): PageReading {
  const buttons = added ? `\n  - button "Cancel" [ref=e8]\n  - button "${added}" [ref=e9]` : ''
  return readingOf(`- main [ref=e1]:
  - generic [ref=e2]:
    - gridcell "2 May" [ref=e3]${notes}
    - gridcell "Food" [ref=e5]${buttons}
- textbox "Find" [ref=e7]`)
}

const FIELD = (text: string) => `\n    - textbox [active] [ref=e4]: ${text}`

/** After a press on the day of the booking had opened its note, and something was written there. */
function written(text: string, buttons = '') {
  const chain = new PressChain()
  const pages = [
    bookings('', buttons),
    bookings(FIELD('""'), buttons),
    bookings(FIELD(text), buttons),
  ] as const
  chain.press(pages[0].elements.get('e3'), pages[0])
  chain.press(pages[1].elements.get('e4'), pages[1])
  chain.see(pages[2])
  const [, empty, full] = pages
  const pageOf = (reading: PageReading) => {
    const cell = chain.openCellIn(reading)
    return {
      kind: 'page',
      url: 'http://a.example/',
      title: '',
      httpStatus: null,
      ...(cell && { cell }),
    } as const
  }
  return { chain, empty, full, pageOf }
}

it('knows that a cell is saved as soon as it is left, unless a button beside it does that', () => {
  const typed = { text: 'Ink', submit: false, slowly: false }
  const judge = (buttons: string) => {
    const { empty, full, pageOf } = written('Ink', buttons)
    const [before, after] = [pageOf(empty), pageOf(full)]
    return [
      typingVerdict(empty.elements.get('e4'), before, typed),
      classifyKey('Tab', full.elements.get('e4'), after),
      fieldVerdict(full.elements.get('e7'), after, { ref: 'e7', type: 'textbox', value: 'Tea' }),
      classifyKey('Escape', full.elements.get('e4'), after),
    ].map(({ isOpen }) => isOpen === true)
  }
  expect(judge('')).toEqual([true, true, true, false])
  expect(judge('Add')).toEqual([false, false, false, false])
})

it('takes by Enter what a cell held before, or what the user has agreed to, without a question', () => {
  const { chain, empty, full, pageOf } = written('Ink')
  const mayStay = () => classifyKey('Enter', full.elements.get('e4'), pageOf(full)).mayStay
  expect(classifyKey('Enter', empty.elements.get('e4'), pageOf(empty)).mayStay).toBe(true)
  expect(mayStay()).toBeUndefined()
  chain.press(empty.elements.get('e4'), empty, { agreed: { name: '', things: [] } })
  chain.press(full.elements.get('e4'), { ...full }, { agreed: { name: '', things: [] } })
  expect(mayStay()).toBe(true)
})

it('fills in and ticks what stands in a dialog without a question, as long as that can be cancelled', () => {
  const judge = (last: string) => {
    const reading = readingOf(`- main [ref=e1]:
  - dialog "Schedule" [ref=e2]:
    - generic:
      - button "Make positive" [ref=e3]
      - textbox "Amount" [ref=e4]: "0.00"
    - checkbox "Add it by itself" [ref=e5]
    - button "${last}" [ref=e6]
    - button "Add" [ref=e7]`)
    const page = { kind: 'page', url: 'http://a.example/', title: '', httpStatus: null, reading } as const
    const amount = { ref: 'e4', type: 'textbox', value: '35' }
    return [
      fieldVerdict(reading.elements.get('e4'), page, amount).isOpen !== true,
      classifyActivation(reading.elements.get('e5'), page).mayStay === true,
    ]
  }
  expect(judge('Cancel')).toEqual([true, true])
  expect(judge('Help')).toEqual([false, false])
})

it('asks before it names a new thing in a field that a button opened, and a note that only closing its dialog saves', () => {
  const page = { kind: 'page', url: 'http://a.example/', title: '', httpStatus: null } as const
  const typed = { text: 'Garden', submit: false, slowly: false }
  const groups = (field: string) =>
    readingOf(`- main [ref=e1]:
  - generic [ref=e2]:
    - text: Household${field}
    - button "Add group" [ref=e3]`)
  const [before, after] = [groups(''), groups('\n    - textbox "New group" [active] [ref=e4]')]
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  chain.see(after)
  const cell = chain.openCellIn(after)
  expect(typingVerdict(after.elements.get('e4'), { ...page, ...(cell && { cell }) }, typed).isOpen).toBe(true)
  const note = readingOf(`- dialog [ref=e1]:
  - textbox "Notes" [active] [ref=e4]: Coins
  - button "Close" [ref=e5]`)
  expect(typingVerdict(note.elements.get('e4'), { ...page, reading: note }, typed).isOpen).toBe(true)
})
