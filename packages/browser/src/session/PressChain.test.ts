import { expect, it } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { page } from '../testing/page.ts'
import { type PageReading, readingOf } from './PageReading.ts'
import { PressChain } from './PressChain.ts'
import { NO_FACTS } from './pageFacts.ts'

const FORM = `- main [ref=e1]:
  - textbox "Amount" [ref=e2]: "500"
  - button "Next" [ref=e3]
  - button "Cancel" [ref=e4]`
const ACTION = {
  class: 'input',
  summary: '',
  targets: [],
  consequential: false,
  reversible: true,
  needsForeground: false,
} as const
const AMOUNT = { label: 'Amount', value: '500', ref: 'e2' }

function entered(): PressChain {
  const chain = new PressChain()
  chain.see(page(FORM))
  chain.enter([AMOUNT])
  return chain
}

const STEP = '- main [ref=f1e1]:\n  - button "Send money" [ref=f1e2]'

it.each<[string, string, PageReading, number]>([
  ['goes on with what was entered on the next page', 'e3', page(STEP, '/to', 'two'), 1],
  ['and in the next step of the same page', 'e3', page(STEP, '/to'), 1],
  ['ends with the page', 'e1', page(STEP, '/to', 'two'), 0],
  ['and where the same page shows another thing', 'e1', page(STEP, '/to'), 0],
  ['goes on in a dialog with an address of its own', 'e1', page('- dialog:\n  - text: Sure?', '/sure'), 1],
  ['ends with what is left', 'e4', page(STEP), 0],
])('%s', (_, ref, next, count) => {
  const chain = entered()
  const before = page(FORM)
  chain.press(before.elements.get(ref), before)
  chain.see(next)
  expect(chain.entries()).toHaveLength(count)
})

it('takes what a field holds as entered that comes in the place of a button of its name', () => {
  const form = (limit: string) =>
    page(`- dialog "Edit":\n  - textbox "Unit" [ref=e1]: €\n  - ${limit}\n  - button "Write" [ref=e3]`)
  const added = (button: string) => {
    const [chain, before] = [new PressChain(), form(button)]
    chain.press(before.elements.get('e2'), before)
    chain.see(form('textbox "Max" [ref=e4]: "100"'))
    return chain.entries().map(({ label, value }) => `${label}: ${value}`)
  }
  expect(added('button "Max" [ref=e2]')).toEqual(['Max: 100'])
  // It only showed as a text before.
  expect(added('button "Max" [ref=e2]: "100"')).toEqual([])
})

it('remembers no filter of a list, and nothing of a page that was left by its address', () => {
  const devices = page(`- main [ref=e1]:
  - textbox "Filter" [ref=e2]: lamp
  - button "Delete" [ref=e3]
- dialog "New name" [ref=e4]:
  - textbox "Name" [ref=e5]: Porch`)
  const chain = new PressChain()
  chain.see(devices)
  chain.enter([{ label: 'Filter', value: 'lamp', ref: 'e2' }])
  expect(chain.entries()).toEqual([])
  chain.enter([{ label: 'Name', value: 'Porch', ref: 'e5' }])
  chain.press(devices.elements.get('e3'), devices)
  expect(chain.putOff()).toHaveLength(1)
  chain.leave()
  chain.see(page('- main [ref=e1]:\n  - text: Users', '/#users'))
  expect(chain.entries()).toEqual([])
  expect(chain.putOff()).toEqual([])
})

it('knows what only chose the rows that a list shows, and not what was entered where something else has gone', () => {
  const list = (typed: string, rows: readonly string[], role: string, note = '') =>
    page(`- main [ref=e1]:
  - textbox "ID" [ref=e2]: "${typed}"
${note}  - generic [ref=e3]:
${rows.map(row => `    - ${role} "${row}" [ref=e${row.length}0]: ${row}`).join('\n')}`)
  const isForView = (rows: readonly string[], role = 'generic') => {
    const chain = new PressChain()
    const before = list('', ['bar', 'room', 'cellar', 'bedroom'], role, '  - text: Type a name\n')
    chain.see(before)
    chain.press(before.elements.get('e2'), before)
    chain.enter([{ label: 'ID', value: 'room', ref: 'e2' }])
    chain.see(list('room', rows, role))
    return chain.entries().map(entry => entry.isForView === true)
  }
  expect(isForView(['room', 'bedroom'])).toEqual([true])
  expect(isForView(['bar', 'room', 'cellar', 'bedroom'])).toEqual([false])
  expect(isForView([])).toEqual([false])
  // It is drawn anew.
  expect(isForView(['room', 'bedroom', 'attic'])).toEqual([false])
  // What a field suggests is there to be entered.
  expect(isForView(['room', 'bedroom'], 'option')).toEqual([false])
})

it.each([
  ['forgets what a field dropped that takes only what is chosen', 'text: Nobody yet', 0],
  ['keeps what a page has made a tag of', 'text: Ben Okafor', 1],
])('%s', (_, beside, left) => {
  const form = (payee: string, sum: string) =>
    page(`- main [ref=e1]:
  - textbox "Payee" [ref=e2]: "${payee}"
  - ${beside}
  - textbox "Sum" [ref=e3]: "${sum}"`)
  const chain = new PressChain()
  const write = (entry: { label: string; value: string; ref: string }, before: PageReading) => {
    chain.press(before.elements.get(entry.ref), before)
    chain.enter([{ ...entry, before: '' }])
  }
  chain.see(form('', ''))
  write({ label: 'Payee', value: 'Ben Okafor', ref: 'e2' }, form('', ''))
  chain.see(form('Ben Okafor', ''))
  write({ label: 'Sum', value: '45', ref: 'e3' }, form('Ben Okafor', ''))
  chain.see(form('', '45'))
  expect(chain.entries().filter(({ ref }) => ref === 'e2')).toHaveLength(left)
})

it.each([
  ['the Escape key', 'dialog', ''],
  ['“Cancel”, in a mere box,', 'generic', 'e5'],
])('takes no "Delete" for put off whose question %s has closed', (_, role, way) => {
  const list = '- main [ref=e1]:\n  - button "Delete" [ref=e2]'
  const buttons = '- button "Delete" [active] [ref=e4]\n  - button "Cancel" [ref=e5]'
  const asking = page(`${list}\n- ${role} "Sure?" [ref=e3]:\n  ${buttons}`)
  const chain = new PressChain()
  chain.see(page(list))
  chain.press(page(list).elements.get('e2'), page(list))
  chain.see(asking)
  chain.press(asking.elements.get(way), asking, way ? {} : { key: 'Escape' })
  chain.see(page(list))
  expect(chain.putOff()).toEqual([])
})

it('forgets what a page has emptied after a “no”, unless a later request would tell it', () => {
  const row = (sum: string) =>
    page(`- main [ref=e1]:
  - generic [ref=e2]:
    - textbox "Sum" [ref=e3]: "${sum}"
  - button "Add" [ref=e4]`)
  const left = (refusedAt: string) => {
    const chain = new PressChain()
    const step = { id: '1', tool: 'browser_click', name: 'Add', announced: HARMLESS, action: ACTION }
    chain.see(row('8.70'))
    chain.enter([{ label: 'Sum', value: '8.70', ref: 'e3', before: '0.00' }])
    chain.press(row('8.70').elements.get('e4'), row('8.70'), { step })
    if (refusedAt) chain.entered.refuse(refusedAt, () => true)
    chain.refuse(step)
    chain.see(row('0.00'))
    return chain.entries()
  }
  expect(left('')).toEqual([])
  expect(left('/add')).toHaveLength(1)
})

it('knows that a new row is one for all its cells, and what was refused there for called off with it', () => {
  const rows = (inside: string) =>
    page(`- main [ref=e1]:
  - generic [ref=${inside ? 'e11' : 'e12'}]: Food
  - button "Add new" [ref=e2]
${inside && `  - generic [ref=e3]:\n    - generic [ref=e4]:\n      - ${inside}\n    - button "Cancel" [ref=e5]`}`)
  const [closed, dating, writing, left] = [
    rows(''),
    rows('textbox "Date" [ref=e7]: 3 May'),
    rows('textbox "Notes" [ref=e6]: Cake'),
    rows('text: Cake'),
  ]
  const chain = new PressChain()
  chain.press(closed.elements.get('e2'), closed)
  chain.see(dating)
  chain.enter([{ label: 'Date', value: '3 May', ref: 'e7', before: '2 May' }])
  chain.press(undefined, dating, { key: 'Tab' })
  chain.see(writing)
  chain.enter([{ label: 'Notes', value: 'Cake', ref: 'e6' }])
  expect(chain.entries().map(({ isForNew }) => isForNew)).toContain(true)
  expect(chain.entries().at(-1)).toMatchObject({ value: 'Cake', isForNew: true })
  chain.see(left)
  chain.entered.refuse('/add', () => true)
  const emptied = rows('text: "0.00"')
  chain.see(emptied)
  expect(chain.entries()).not.toEqual([])
  chain.press(emptied.elements.get('e5'), emptied)
  chain.see(closed)
  expect(chain.entries()).toEqual([])
})

it('keeps what was entered in one row where the next proposes the same', () => {
  const row = (at: number, text: string) =>
    `- generic [ref=e${at}]:\n    - textbox "Category" [ref=e${at + 1}]: ${text}`
  const form = (second: string) =>
    page(`- main [ref=e1]:\n  ${row(2, 'Food')}\n  ${row(4, second)}\n  - button "Add" [ref=e6]`)
  const chain = new PressChain()
  chain.see(form('Food'))
  chain.enter([{ label: 'Category', value: 'Food', ref: 'e3', before: '' }])
  chain.enter([{ label: 'Category', value: 'Repairs', ref: 'e5', before: 'Food' }])
  expect(chain.entries().map(({ value }) => value)).toEqual(['Food', 'Repairs'])
})

it('follows a field that has another reference since its page shows a hint there', () => {
  const chain = entered()
  chain.see(page('- main [ref=e1]:\n  - textbox "Amount in €" [ref=e9]: "500"'))
  expect(chain.entries()).toMatchObject([{ value: '500', ref: 'e9' }])
})

it('knows what its page took for the beginning of a name', () => {
  const row = (payee: string) =>
    page(`- main [ref=e1]:\n  - generic [ref=e2]:\n    - gridcell "2 May" [ref=e3]${payee}`)
  const chain = new PressChain()
  const written = row('\n    - textbox [ref=e4]: House')
  chain.see(written)
  chain.enter([{ label: 'Payee', value: 'House', ref: 'e4' }])
  chain.press(undefined, written)
  chain.see(row('\n    - gridcell "House Savings" [ref=e5]'))
  expect(chain.entries()).toMatchObject([{ value: 'House', shownAs: 'House Savings' }])
})

it('keeps what was entered in a new row also where the page had filled in the same', () => {
  const list = (row: string) =>
    page(`- main [ref=e1]:\n  - button "Add New" [ref=e2]\n  - generic [ref=e3]:\n    - text: Payments${row}`)
  const row = (first: string, category: string) =>
    list(`\n    - generic [ref=e4]:\n      - ${first}\n      - ${category}\n      - button "Add" [ref=e5]`)
  const pages = [
    row('textbox [ref=e6]: Florist', 'gridcell "Plants" [ref=e7]'),
    row('gridcell "Florist" [ref=e8]', 'textbox [ref=e9]: Plants'),
    row('gridcell "Florist" [ref=e8]', 'gridcell "Plants" [ref=e10]'),
  ]
  const chain = new PressChain()
  const start = list('')
  chain.press(start.elements.get('e2'), start)
  for (const [index, shown] of pages.entries()) {
    chain.see(shown)
    if (index === 1) chain.enter([{ label: 'Category', value: 'Plan', ref: 'e9', before: 'Plants' }])
    chain.press(undefined, shown)
  }
  expect(chain.entries()).toMatchObject([{ value: 'Plan', shownAs: 'Plants', isForNew: true }])
})

it('forgets what was entered where the Escape key closes it', () => {
  const chain = entered()
  chain.press(undefined, page(FORM), { key: 'Escape' })
  chain.see(page(STEP))
  expect(chain.entries()).toEqual([])
})

it('forgets what was entered in a form once that was agreed to, and closes', () => {
  const chain = entered()
  chain.press(page(FORM).elements.get('e1'), page(FORM), { isConsequential: true })
  chain.see(page(FORM))
  expect(chain.entries()).toHaveLength(1)
  chain.see(page(STEP))
  expect(chain.entries()).toEqual([])
})

it('forgets what stands on another tab of a dialog once that is saved, or opens again after a "no"', () => {
  const rest = '- main [ref=e1]:\n  - button "Edit" [ref=e2]\n'
  const dialog = (field: string) =>
    page(`${rest}- dialog "Edit device" [ref=e3]:\n  - ${field}\n  - button "Save" [ref=e6]`)
  const advanced = dialog('textbox "Address" [ref=e5]: dynamic')
  const named = () => {
    const chain = new PressChain()
    chain.see(dialog('textbox "Name" [ref=e4]: Porch'))
    chain.enter([{ label: 'Name', value: 'Porch', ref: 'e4' }])
    chain.see(advanced)
    return chain
  }
  const saved = named()
  saved.press(advanced.elements.get('e6'), advanced, { isConsequential: true })
  saved.see(page(rest))
  expect(saved.entries()).toEqual([])

  // This one stays open for more.
  const read = named()
  read.press(advanced.elements.get('e6'), advanced)
  read.entered.show(() => true)
  read.sent(() => false)
  expect(read.entries()).toEqual([])

  const refused = named()
  refused.press(advanced.elements.get('e6'), advanced)
  refused.entered.refuse('/device', () => true)
  refused.see(page(rest))
  expect(refused.entries()).toHaveLength(1)
  refused.see(advanced)
  expect(refused.entries()).toEqual([])
})

it('forgets what was entered in a dialog over another once one of them is called off, or saved with it', () => {
  // Below another, a dialog is none, and has another reference after that.
  const rules = (box: string, over = '') =>
    page(`- ${box}:
  - generic [ref=e2]:
    - button "Edit" [ref=e3]
    - button "Save" [ref=e4]${over}`)
  const edit = (value: string) =>
    rules(
      'generic [ref=e6]',
      `\n- dialog "Rule" [ref=e7]:
  - textbox "From" [ref=e8]: ${value}
  - button "Cancel" [ref=e9]
  - button "Apply" [ref=e10]`,
    )
  const below = rules('dialog "Rules" [ref=e1]')
  const again = rules('dialog "Rules" [ref=e11]')
  const entered = () => {
    const chain = new PressChain()
    chain.press(below.elements.get('e3'), below)
    chain.see(edit('May'))
    const step = { id: '1', tool: 'browser_type', name: '', announced: HARMLESS, action: ACTION }
    chain.press(edit('May').elements.get('e8'), edit('May'), { step })
    chain.enter([{ label: 'From', value: 'June', ref: 'e8', before: 'May' }], step)
    chain.see(edit('June'))
    return chain
  }
  const press = (chain: PressChain, ref: string) => {
    chain.press(edit('June').elements.get(ref), edit('June'))
    chain.see(again)
  }
  const cancelled = entered()
  press(cancelled, 'e9')
  expect(cancelled.entries()).toEqual([])

  const saved = entered()
  press(saved, 'e10')
  expect(saved.entries()).toHaveLength(1)
  saved.entered.show(() => true)
  saved.press(again.elements.get('e4'), again)
  saved.sent(() => false)
  expect(saved.entries()).toEqual([])

  // The calendar takes only a day that one clicks.
  const refused = entered()
  refused.press(undefined, edit('June'))
  refused.see(edit('May'))
  expect(refused.entries()).toEqual([])
})

it('knows what was chosen in a menu by the button that shows it since, in a row that is drawn anew', () => {
  const rows = (row: string, first: string, menu = '') =>
    page(`- table [ref=e1]:
  - row [ref=${row}]:
    - cell "Tax.txt" [ref=${row}1]
    - cell [ref=${row}2]:
      - ${first}${menu}
  - row [ref=e4]:
    - cell "Rent.txt" [ref=e41]
    - cell [ref=e42]:
      - button "Keep" [ref=e43] [box=60,30,40,20]`)
  const chain = new PressChain()
  const closed = rows('e2', 'button "Keep" [ref=e5] [box=60,10,40,20]')
  chain.press(closed.elements.get('e5'), closed)
  const open = rows(
    'e2',
    'button "Keep" [ref=e5] [box=60,10,40,20]',
    '\n      - list [ref=e6]:\n        - link "3 May 15 B" [ref=e7]',
  )
  chain.press(open.elements.get('e7'), open)
  chain.see(rows('e8', 'button "3 May" [ref=e9] [box=50,10,50,20]'))
  expect(chain.entries()).toMatchObject([{ label: 'Tax.txt', value: '3 May' }])
})

it('knows what a choice in a menu takes the place of, until it is taken back', () => {
  const form = (shown: string, ref: string, menu = '') =>
    page(
      `- dialog [ref=e1]:\n  - button "${shown}" [ref=${ref}] [box=10,10,50,20]\n  - text: birthday\n${menu}`,
    )
  const menu = '- menu [ref=e6]:\n  - button "contains" [ref=e7]\n  - button "is not" [ref=e8]'
  const chain = new PressChain()
  const choose = (from: readonly [string, string], entry: string, to: readonly [string, string]) => {
    const [closed, open] = [form(...from), form(...from, menu)]
    chain.press(closed.elements.get(from[1]), closed)
    chain.press(open.elements.get(entry), open)
    // A page is read more than once after a press.
    for (const reading of [form(...to), form(...to)]) chain.see(reading)
    return chain.entries().map(({ before, value }) => ({ before, value }))
  }
  const first = choose(['contains', 'e2'], 'e8', ['is not', 'e3'])
  expect(first).toEqual([{ before: 'contains', value: 'is not' }])
  expect(choose(['is not', 'e3'], 'e7', ['contains', 'e4'])).toEqual([])
})

it('keeps what was chosen in an earlier step, whatever leads on from there', () => {
  const chain = new PressChain()
  const kinds = page(`- main [ref=e1]:
  - radiogroup "Kind" [ref=e2]:
    - radio "Amount off" [ref=e3]
    - radio "Percentage off" [ref=e4]
  - button "Continue" [ref=e5]`)
  for (const ref of ['e4', 'e5']) chain.press(kinds.elements.get(ref), kinds)
  chain.see(page(STEP))
  expect(chain.entries()).toMatchObject([{ label: 'Kind', value: 'Percentage off', isPassed: true }])
})

it('forgets who signed in, also where the password is asked for on a page of its own', () => {
  const name = '  - textbox "Email" [ref=e5]: anna\n'
  const sign = (fields: string) =>
    page(`- main [ref=e1]:\n${fields}  - button "Next" [ref=e3]`, '/sign-in', 'two')
  const password = '  - textbox "Password" [secret] [ref=e6]: ••••\n'
  const anna = { label: 'Email', value: 'anna', ref: 'e5' }
  for (const steps of [[sign(name + password)], [sign(name), sign(password)]]) {
    const chain = entered()
    const before = page(FORM)
    chain.press(before.elements.get('e3'), before)
    for (const [index, step] of steps.entries()) {
      chain.see(step)
      if (index === 0) chain.enter([anna])
      chain.press(step.elements.get('e3'), step)
    }
    chain.see(page(STEP, '/pay', 'three'))
    expect(chain.entries()).toMatchObject([AMOUNT])
  }
})

it('takes nothing for opened by the button that signed somebody in, unless the password was asked for a deed', () => {
  const account = page('- main [ref=e1]:\n  - button "Delete account" [ref=e2]')
  const signIn = page(
    '- main [ref=e4]:\n  - textbox "Password" [secret] [ref=e5]: ••••\n  - button "Go" [ref=e6]',
  )
  const openerAfter = (...before: readonly PageReading[]) => {
    const chain = new PressChain()
    for (const each of before) chain.press(each.elements.get('e2'), each)
    chain.press(signIn.elements.get('e6'), signIn, { isConsequential: true })
    const now = page('- main [ref=e7]:\n  - text: All files will go.\n  - button "Delete" [ref=e8]')
    chain.see(now)
    const button = now.elements.get('e8')
    return button && chain.openingOf(button, now)?.press.element?.name
  }
  expect([openerAfter(), openerAfter(account)]).toEqual([undefined, 'Go'])
})

it('forgets what was entered once it is sent, and takes a field for the same that was drawn anew', () => {
  const chain = entered()
  chain.see(page(FORM.replace('e2]', 'e9]')))
  chain.enter([{ ...AMOUNT, value: '50', ref: 'e9' }])
  expect(chain.entries()).toMatchObject([{ value: '50' }])
  // The user agreed to something else.
  chain.sent(({ label }) => label === 'Reason')
  expect(chain.entries()).toHaveLength(1)
  chain.sent()
  expect(chain.entries()).toEqual([])
})

it('takes no button for switched that only lost its hint below the dialog that it opened, and no tab that counted news', () => {
  const watering = (name: string) => `- main [ref=e1]:\n  - button "${name}" [ref=e2]`
  const switchedBy = (after: string, first = watering('Write down Disabled')) => {
    const [chain, before] = [new PressChain(), page(first)]
    chain.see(before)
    chain.press(before.elements.get('e2'), before)
    for (const reading of [page(after), page(after)]) chain.see(reading)
    return chain.entries().map(({ value }) => value)
  }
  expect(switchedBy(watering('Enabled'))).toEqual(['Enabled'])
  expect(switchedBy(`${watering('Disabled')}\n- dialog "Write it down?"`)).toEqual([])
  const tab = (name: string) => watering(name).replace('button', 'tab')
  expect(switchedBy(tab('Village'), tab('Village (2 unread messages)'))).toEqual([])
})

const FOLDERS = `- main [ref=e1]:
  - button "Taxes" [ref=e2]
  - button "Edit" [ref=e3]
  - button "Pause" [ref=e4]`
/** The page hides all that is below its dialogs. */
const EDITED = `- dialog [ref=e10]:
  - heading "Edit folder" [ref=e11]
  - textbox "Label" [ref=e12]: Taxes
  - link "Sharing" [ref=e13]
  - button "Save" [ref=e14]
  - button "Close" [ref=e15]
  - button "Remove" [ref=e16]`
const SHARING = EDITED.replace('textbox "Label" [ref=e12]: Taxes', 'checkbox "Laptop" [ref=e17]')
const ASKED = '- dialog [ref=e20]:\n  - text: Sure?\n  - button "No" [ref=e21]\n  - button "Yes" [ref=e22]'

it('forgets what was entered and pressed in a dialog that was called off, and whose the page behind was', () => {
  const chain = new PressChain()
  const closed = page(FOLDERS.replace('\n  - button "Edit" [ref=e3]\n  - button "Pause" [ref=e4]', ''))
  const press = (outline: string, ref: string, before = page(outline)) =>
    chain.press(before.elements.get(ref), before)
  press('', 'e2', closed)
  press(FOLDERS, 'e3')
  chain.see(page(EDITED))
  chain.enter([{ label: 'Label', value: 'Taxes 2026', ref: 'e12' }])
  press(EDITED, 'e16')
  expect(chain.putOff()).toHaveLength(1)
  press(ASKED, 'e21')
  chain.see(page(EDITED))
  expect(chain.putOff()).toEqual([])
  expect(chain.entries()).toHaveLength(1)
  // On another tab, the field doesn't show.
  press(EDITED, 'e13')
  press(SHARING, 'e15')
  const now = page(FOLDERS)
  chain.see(now)
  expect(chain.entries()).toEqual([])
  const pause = now.elements.get('e4')
  expect(pause && chain.openingOf(pause, now)?.press.element?.name).toBe('Taxes')
})

it('keeps what was entered where "Close" only asks whether to discard it', () => {
  const chain = new PressChain()
  const edited = page(EDITED)
  chain.press(page(FOLDERS).elements.get('e3'), page(FOLDERS))
  chain.see(edited)
  chain.enter([{ label: 'Label', value: 'Taxes 2026', ref: 'e12' }])
  const asked = page(
    '- dialog [ref=e30]:\n  - text: Discard?\n  - button "Discard" [ref=e31]\n  - button "No" [ref=e32]',
  )
  const entriesAfter = (ref: string, next: string) => {
    chain.press(edited.elements.get('e15'), edited)
    chain.see(asked)
    expect(chain.entries()).toHaveLength(1)
    chain.press(asked.elements.get(ref), asked)
    chain.see(page(next))
    return chain.entries().length
  }
  expect([entriesAfter('e32', EDITED), entriesAfter('e31', FOLDERS)]).toEqual([1, 0])
})

it('forgets what was written in the cells of a new row once that is saved, though the row stays, and what it never took', () => {
  const table = (cells: string) =>
    page(`- main [ref=e1]:
  - generic [ref=e2]:
    - generic [ref=e3]:
${cells.replace(/^/gm, '      - ')}
    - button "Add" [ref=e9]
  - textbox "Note" [ref=e10]: Call Ann`)
  const chain = new PressChain()
  const write = (label: string, ref: string, value: string, field: PageReading, left: PageReading) => {
    chain.press(undefined, field)
    chain.enter([{ label, value, ref }])
    chain.see(left)
  }
  chain.press(undefined, table('text: "0.00"'))
  const payee = table('textbox [ref=e4]: Bakery\ntext: "0.00"')
  write('Payee', 'e4', 'Bakery', payee, table('textbox "Notes" [ref=e7]\ntext: "0.00"'))
  expect(chain.entries()).toEqual([])
  chain.enter([{ label: 'Note', value: 'Call Ann', ref: 'e10' }])
  // The row says that word already.
  const books = 'text: Paper Books'
  chain.press(undefined, table(books), { key: 'Tab' })
  write('Category', 'e6', 'Books', table(`${books}\ntextbox [ref=e6]`), table(`${books}\ntext: Books`))
  expect(chain.entries()).toHaveLength(2)
  const row = `${books}\ntext: Books`
  write('Sum', 'e5', '42.5', table(`${row}\ntextbox [ref=e5]: "42.5"`), table(`${row}\ntext: "42.50"`))
  const full = table(`${row}\ntext: "42.50"`)
  expect(chain.entries()).toHaveLength(3)
  chain.press(full.elements.get('e9'), full, { isConsequential: true })
  chain.see(table('text: "0.00"'))
  expect(chain.entries()).toMatchObject([{ label: 'Note' }])
})

it('calls what is chosen from a list by its own field, whatever had opened that, and leaves out how much is left there', () => {
  const row = (field: string) => `- main [ref=e1]:
  - button "Close account" [ref=e2]${field}`
  const list = `
  - combobox "Transfer to" [expanded] [ref=e3]:
    - textbox [active] [ref=e4]
  - generic [ref=e5]:
    - option "Savings 1,613.72" [ref=e6]:
      - text: Savings
      - generic: 1,613.72`
  const chain = new PressChain()
  const [before, open] = [page(row('')), page(row(list))]
  chain.press(before.elements.get('e2'), before)
  chain.press(open.elements.get('e6'), open)
  expect(chain.entries()).toMatchObject([{ value: 'Savings', ref: 'e4' }])
})

it('takes it for no choice to open a list by what is chosen there, and calls the next one by the list', () => {
  const form = (flags: string, more = '') => `- main [ref=e1]:
  - button "Add contact" [ref=e2]
  - listbox "Class"${flags} [ref=e3]:
    - option "Vendor" [selected] [ref=e4]${more}`
  const open = `
    - listbox:
      - option "Vendor" [selected] [ref=e5]
      - option "Customer" [ref=e6]`
  const chain = new PressChain()
  const before = page('- button "Add contact" [ref=e2]')
  const [closed, opened] = [page(form('')), page(form(' [expanded]', open))]
  chain.press(before.elements.get('e2'), before)
  chain.press(closed.elements.get('e4'), closed)
  expect(chain.entries()).toEqual([])
  chain.press(opened.elements.get('e6'), opened)
  expect(chain.entries()).toMatchObject([{ label: 'Class', value: 'Customer' }])
})

it('keeps what still stands in a form that its page has drawn anew for a choice', () => {
  const form = (customer: string, more = '') => `- main [ref=e1]:${more}
  - combobox "Customer" [ref=e${more ? 4 : 2}]: ${customer}
  - button "Update" [ref=e5]
  - button "Save" [ref=e6]`
  const chain = new PressChain()
  const before = page(form('Tom Reed'))
  chain.see(before)
  chain.press(before.elements.get('e2'), before)
  chain.enter([{ label: 'Customer', value: 'Mia Wolf', ref: 'e2' }])
  chain.see(page(form('Mia Wolf', '\n  - text: Quay 8'), '/', 'two'))
  expect(chain.entries()).toMatchObject([{ label: 'Customer', ref: 'e4' }])
  chain.see(page(form('Mia Wolf'), '/', 'three'))
  expect(chain.entries()).toEqual([])
})

it.each([
  ['draws anew for a button beside “Save”', '+', false, true, ['Length: 80'], ['Colour']],
  ['gives back, since something there is wrong', 'Save', true, true, ['Length: 80'], ['Colour']],
  ['leads on from, once it is saved', 'Save', true, false, [], []],
])(
  'keeps what was entered in a form and taken out of it that its site %s',
  (_, button, isConsequential, isAnswer, entries, taken) => {
    const form = (document: string, names: readonly string[], length: string) => {
      const rows = names.map(
        (name, at) => `\n    - row:\n      - textbox "Name" [ref=${document}e${at}1]: ${name}
      - textbox "Length" [ref=${document}e${at}2]: "${at === 0 ? length : 5}"\n      - button "x" [ref=${document}e${at}3]`,
      )
      const outline = `- generic:\n  - table [ref=${document}e4]:${rows.join('')}
  - button "+" [ref=${document}e5]\n  - button "Save" [ref=${document}e6]`
      const marked = [...outline.matchAll(/ref=(\w+)/g)].map(
        ([, ref = '']) => [ref, { marks: ['form=0'], value: null }] as const,
      )
      return {
        ...readingOf(outline, { ...NO_FACTS, elements: new Map(marked) }),
        address: '/',
        document,
        isAnswer,
      }
    }
    const chain = new PressChain()
    const [whole, less] = [form('f1', ['Size', 'Colour'], '40'), form('f1', ['Size'], '80')]
    chain.see(whole)
    chain.press(whole.elements.get('f1e02'), whole)
    chain.enter([{ label: 'Length', value: '80', before: '40', ref: 'f1e02' }])
    chain.press(whole.elements.get('f1e13'), whole)
    chain.see(less)
    chain.press(
      [...less.elements.values()].find(({ name }) => name === button),
      less,
    )
    if (isConsequential) {
      chain.askedAbout({ things: [], sent: [{ kind: 'document', url: '/', body: 'length=80' }] })
      chain.sent()
    }
    chain.see(form('f2', ['Size'], '80'))
    expect(chain.entries().map(({ label, value }) => `${label}: ${value}`)).toEqual(entries)
    expect(chain.taken().map(({ told }) => told)).toEqual(taken.map(name => expect.stringContaining(name)))
  },
)

it('knows the press that chose something from a list as long as that waits', () => {
  const settings = page(
    `- dialog [ref=e1]:\n  - combobox [ref=e2]: info\n  - button "Add" [ref=e3]\n  - button "Save" [ref=e4]`,
  )
  const step = { id: 'one', tool: 'browser_click', name: 'warn', announced: HARMLESS, action: ACTION }
  const chain = new PressChain()
  chain.press(settings.elements.get('e2'), settings, { step })
  chain.enter([{ label: '', value: 'warn', ref: 'e2', isChoice: true }], step)
  for (let presses = 0; presses < 30; presses++) chain.press(settings.elements.get('e3'), settings)
  expect(chain.entries().map(entry => chain.pressOf(entry)?.element?.ref)).toEqual(['e2'])
})
