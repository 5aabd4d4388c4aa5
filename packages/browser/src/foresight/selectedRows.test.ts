import { expect, it, test } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { describeStep } from './describeStep.ts'

it('takes the menu of an open tab for that of the selected rows, or of the record that stands there', () => {
  const told = (shown: string, address: string) => {
    const chain = new PressChain()
    const page = (more = '') =>
      readingOf(
        `- tablist:
  - tab "Close Sales":
    - generic "Sales"
- tabpanel [ref=e2]:
  - generic [ref=e3]:
    - button "Sales" [ref=e4]
${more}
${shown}`,
        { ...NO_FACTS, address },
      )
    const menu = '    - menu [ref=e5]:\n      - menuitem "Delete" [ref=e6]'
    for (const [ref, reading] of [
      ['e4', page()],
      ['e6', page(menu)],
    ] as const)
      chain.press(reading.elements.get(ref), reading)
    const reading = page('  - dialog [ref=e7]:\n    - text: Delete it?\n    - button "OK" [ref=e1]')
    const pressed = reading.elements.get('e1')
    const opening = pressed && chain.openingOf(pressed, reading)
    const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
    return details.map(({ label, value }) => `${label}: ${value}`)
  }
  const row = (name: string, isOn = false) => `    - row:
      - checkbox${isOn ? ' [checked]' : ''}
      - cell "${name}"`
  const list = `  - table:\n${[row('Ann'), row('Ben', true), row('Clara')].join('\n')}`
  // The first line of an order comes selected with it.
  const line = (name: string) => `      - row [looks-selected]:
        - checkbox [checked]
        - cell "${name}"`
  const record = `  - generic:
    - textbox "Name:": Dora
    - textbox "City:": Ulm
    - table:
${line('Rope')}`
  expect(told(list, 'https://shop.example/#club/sale;name=Sales')).toEqual([
    'Selected: Ben',
    'The page asks: Delete it?',
  ])
  expect(told(record, 'https://shop.example/#club/sale/7;name=Sales')).toEqual([
    'Name: Dora',
    'The page asks: Delete it?',
  ])
})

it('tells the rows that a box above them has selected, and not that box', () => {
  const row = (name: string) => `    - row:
      - cell:
        - checkbox "Choose ${name}" [checked]
      - cell "${name}"`
  const page = `- generic [form]:
  - combobox "With all of them": Into the bin
  - button "Do it" [ref=e1]
  - table:
    - row:
      - cell:
        - checkbox "Every one" [checked]
      - columnheader "Text"
${[row('Cheap watches'), row('Cheap bags')].join('\n')}`
  expect(read(page)).toEqual(['Selected: Cheap watches\nCheap bags', 'With all of them: Into the bin'])
})

it('tells the number by which several rows name the same customer', () => {
  const row = (id: number, customer: number, ref: string) => `  - row:
    - button "Delete" [ref=${ref}]
    - cell "${id}"
    - link "${customer}":
      - /url: /customers?id=${customer}`
  const rows = [row(7, 46, 'e1'), row(8, 46, 'e2'), row(9, 12, 'e3')]
  expect(read(`- table:\n${rows.join('\n')}`)).toContain('In the row of: 7 · 46')
})

it('names the rows that a bar only counts, by the boxes that were pressed', () => {
  const payments = ['Kroger 4.41', 'Publix 6.77', 'Movies 3.37']
  const page = (bar: string) =>
    readingOf(`- generic [ref=e2]:
${payments
  .map((payment, index) => `  - generic:\n    - button [ref=e${index + 10}]\n    - text: ${payment}`)
  .join('\n')}\n${bar}`)
  const list = page('')
  const bar = page('  - button "2 payments" [ref=e3]')
  const menu = page(
    '  - button "2 payments" [ref=e3]\n- generic [ref=e4]:\n  - button "Copy"\n  - button "Delete" [ref=e1]',
  )
  const told = (...boxes: readonly string[]) => {
    const chain = new PressChain()
    // A drawn mark for "paid" looks like them, but the page wanted to save it.
    const action = browserDraft('input', '', [])
    const step = { id: 'e11', tool: 'browser_click', name: '', announced: HARMLESS, action }
    chain.press(list.elements.get('e11'), list, { step })
    chain.asksAbout(step)
    for (const box of boxes) chain.press(list.elements.get(box), list)
    chain.press(bar.elements.get('e3'), bar)
    const pressed = menu.elements.get('e1')
    const opening = pressed && chain.openingOf(pressed, menu)
    const asked = { pressed, isPurchase: false, isKey: false, opening, marked: chain.marked() }
    return describeStep(asked, menu).map(({ label, value }) => `${label}: ${value}`)
  }
  expect(told('e10', 'e12')).toContain('Selected: Kroger 4.41\nMovies 3.37')
  expect(told('e10', 'e11', 'e12', 'e11')).toContain('Selected: Kroger 4.41\nMovies 3.37')
  expect(told('e10', 'e11', 'e12').join()).not.toContain('Selected')
})

it('takes no line that came selected with an order for what a button of the whole order works on', () => {
  const order = (line: string) => `- main:
  - textbox "Party": Greenwater Camp
  - textbox "Reference": PO-76
  - generic:
    - button "${line}" [ref=e1]
    - table:
      - row:
        - checkbox [checked]
        - cell: Canoe paddle
      - row:
        - checkbox
        - cell: Boat varnish`
  const confirm = '\n  - button "Confirm" [ref=e1]'
  const [whole, own] = [order('New').replace(' [ref=e1]', '') + confirm, order('Delete')]
  expect(read(whole).join()).not.toContain('Canoe paddle')
  expect(read(own)).toContain('Selected: Canoe paddle')
})

it('tells the subject of the selected mails also where all have the same', () => {
  const mail = (from: string, flag = '') => `  - row${flag}:
    - cell:
      - text: ${from}
      - link "Keys":
        - /url: /show/${from}
    - button "Flag"`
  const list = `- main:
${[mail('Ana'), mail('Ben', ' [selected]'), mail('Clara', ' [selected]')].join('\n')}
  - textbox "Current page" [disabled]: "1"
  - button "Delete" [ref=e1]`
  expect(read(list)).toEqual(['Selected: Ben · Keys\nClara · Keys'])
})

test.each([
  ['works on all that is selected, once a row was clicked', true, 'Selected: Mia · Port\nTom · Mill'],
  ['is about the row whose context menu it is', false, 'In the row of: Tom · Mill'],
])('a bar beside a list %s', (_, isPlainClick, told) => {
  const row = (name: string, town: string, ref: number, flag = '') => `  - row${flag} [ref=e${ref}]:
    - cell "${name}" [ref=e${ref + 1}]
    - cell "${town}" [ref=e${ref + 2}]`
  const before = readingOf(
    `- table [ref=e2]:\n${row('Mia', 'Port', 10, ' [selected]')}\n${row('Tom', 'Mill', 20)}`,
  )
  const flag = isPlainClick ? ' [selected]' : ''
  const after = readingOf(`- table [ref=e2]:
${row('Mia', 'Port', 10, ' [selected]')}
${row('Tom', 'Mill', 20, flag)}
- generic [ref=e3]:
  - button "Delete" [ref=e1]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e21'), before, { isPlainClick })
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([told])
})

it('names what is ticked, and not the menu for all that is', () => {
  const list = `- table:
  - row:
    - checkbox [checked]
    - cell "Apron"
  - row:
    - checkbox
    - cell "Bowl"
- button "With selected..." [ref=e1]`
  const before = readingOf(list)
  const after = readingOf(`${list}\n- dialog "Delete the products?" [ref=e2]:\n  - button "Delete" [ref=e3]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e1'), before, { isPlainClick: true })
  const pressed = after.elements.get('e3')
  const opening = pressed && chain.openingOf(pressed, after)
  const [first] = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(first).toMatchObject({ label: 'Selected', value: 'Apron' })
})

it('tells the selected rows also where their menu has groups with names', () => {
  const row = (n: number) => `    - generic [ref=e${n}0]:
      - button [tick-box] [ref=e${n}1]
      - gridcell "${n} May" [ref=e${n}2]
      - gridcell "Phone House" [ref=e${n}3]`
  const list = `- main [ref=e2]:\n  - generic [ref=e3]:\n${[3, 4, 5].map(row).join('\n')}`
  const marked = `${list}\n  - button "2 payments" [ref=e6]`
  const button = (name: string, index: number) => `  - button "${name}" [ref=e7${index}]`
  const menu = `${marked}\n- dialog [ref=e70]:
${['Show', 'Duplicate', 'Delete'].map((name, index) => button(name, index + 1)).join('\n')}
  - generic: Edit field
  - button "Category C" [ref=e77]:
    - text: Category
    - text: C`
  const chain = new PressChain()
  const press = (ref: string, page: string) => {
    const reading = readingOf(page)
    chain.press(reading.elements.get(ref), reading, { isPlainClick: true })
  }
  press('e31', list)
  press('e41', list)
  press('e6', marked)
  press('e77', menu)
  const reading = readingOf(`${marked}\n- dialog [ref=e80]:
  - combobox "Category" [ref=e81]: Phone
  - button "Save" [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const [first] = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(first).toEqual({ label: 'Selected', value: '3 May · Phone House\n4 May · Phone House' })
})

it('names the selected things where their menu does, and its button only counts them', () => {
  const list = '- main [ref=e2]:\n  - button "2 payees" [ref=e3]'
  const before = readingOf(list)
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  const reading = readingOf(`${list}\n- dialog [ref=e4]:
  - button "Delete" [ref=e5]
  - button "Favourite" [ref=e6]
  - button "Merge" [ref=e1]
  - text: Corner Bakery, Corner Bakery Ltd`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  expect(describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)).toEqual([
    { label: 'Which one', value: '2 payees' },
    { label: 'The page says', value: 'Corner Bakery, Corner Bakery Ltd' },
  ])
})

it('tells the selected rows also where their menu names them below its entries', () => {
  const row = (n: number, name: string) => `    - generic [ref=e${n}0]:
      - button [tick-box] [ref=e${n}1]
      - gridcell "${name}" [ref=e${n}2]`
  const rows = ['Corner Bakery', 'Phone House', 'Water'].map((name, index) => row(index + 3, name))
  const list = `- main [ref=e2]:\n  - generic [ref=e3]:\n${rows.join('\n')}\n  - button "1 payee" [ref=e6]`
  const chain = new PressChain()
  const before = readingOf(list)
  for (const ref of ['e31', 'e6']) chain.press(before.elements.get(ref), before, { isPlainClick: true })
  const reading = readingOf(`${list}\n- dialog [ref=e7]:
  - button "Delete" [ref=e1]
  - button "Favourite" [ref=e8]
  - button "Merge" [ref=e9]
  - text: Corner Bakery`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(told).toContainEqual({ label: 'Selected', value: 'Corner Bakery' })
})

it('names by all its cells each row that is still ticked, and each that is not', () => {
  const row = (ref: string, state: string, ...cells: readonly string[]) => `    - generic:
      - checkbox${state} [ref=${ref}]${cells.map(cell => `\n      - generic: ${cell}`).join('')}`
  const dialog = (state: string) => `- dialog "Import":
  - generic:
${row('e2', ' [checked]', '12/31/2026', 'Anders Holm', '20.00')}
${row('e3', state, '01/01/2027', 'Nina Falk', '-12.50')}
  - checkbox "File has header row" [checked] [ref=e4]
  - button "Import 1 transaction" [ref=e1]`
  const chain = new PressChain()
  chain.see(readingOf(dialog(' [checked]')))
  const now = readingOf(dialog(''), NO_FACTS, chain.boxesOn(''))
  const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false }
  expect(describeStep(asked, now).slice(0, 3)).toEqual([
    { label: 'Page', value: 'Import' },
    { label: 'No longer ticked', value: '01/01/2027 · Nina Falk · -12.50' },
    { label: 'Still ticked', value: '12/31/2026 · Anders Holm · 20.00' },
  ])
})

it('tells the rows that a bar of the same table changes', () => {
  const row = (name: string, state = '') => `
    - row:
      - cell:
        - checkbox${state}
      - cell:
        - textbox "Name": ${name}
      - cell "12,40 €"`
  const table = `- table:
  - rowgroup:
    - row:
      - cell:
        - checkbox
      - cell:
        - button "Apply" [ref=e1]
      - cell:
        - textbox "Category": Food
  - rowgroup:${row('Bakery', ' [checked]')}${row('Rent')}${row('Train')}`
  expect(read(table)).toEqual(['Selected: Bakery · 12,40 €', 'Category: Food'])
})

it('tells all rows that were chosen by a button in each of them', () => {
  const people = ['Clara', 'Jens', 'Mia'].map(
    (name, index) => `
  - listitem [ref=e${index + 10}]:
    - generic [ref=e${index + 20}]: ${name}
    - button "Choose" [ref=e${index + 30}]`,
  )
  const list = `- main [ref=e2]:${people.join('')}`
  const bar = '\n  - generic [ref=e3]:\n    - button "Remove" [ref=e1]'
  const [before, after] = [readingOf(list), readingOf(list + bar)]
  const chain = new PressChain()
  chain.press(before.elements.get('e30'), before)
  for (const ref of ['e31', 'e32', 'e31']) chain.press(after.elements.get(ref), after)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(told).toContainEqual({ label: 'Selected', value: 'Clara\nMia' })
})

it('names the selected row where lists above it only choose what shows', () => {
  const list = (state = '') => `- generic:
  - generic:
    - button "Pause selected" [ref=e1]
  - generic:
    - text: Show
    - combobox "Show":
      - option "All" [selected]
    - searchbox "Filter"
  - list:
    - listitem${state}: Dance evening
    - listitem: Village film`
  expect(read(list(' [looks-selected]'))).toEqual(['Selected: Dance evening'])
  expect(read(list())).toEqual(['The page says: Dance evening\nVillage film'])
})

it('tells which ones a form changes that are listed above it', () => {
  const form = `- main:
  - heading "Edit the selected tickets" [level=2]
  - list:
    - listitem:
      - link "Bug 5"
      - text: ": Pay the water (184,50 €)"
    - listitem:
      - link "Bug 7"
      - text: ": Ask for the permit"
  - generic:
    - textbox "Due": 31 January
    - button "Apply" [ref=e1]`
  expect(read(form)).toEqual([
    'Page: Edit the selected tickets',
    'The page says: Bug 5 : Pay the water (184,50 €)\nBug 7 : Ask for the permit',
    'Due: 31 January',
  ])
})

it.each([
  ['New calendar', true],
  ['Neuer Kalender', true],
  ['Neu starten', false],
  ['Add label', false],
])('tells what is selected beside “%s” only where it may be about that', (name, folds) => {
  const row = (calendar: string) => `  - listitem:\n    - checkbox "Show" [checked]\n    - text: ${calendar}`
  const reading = readingOf(`- list:\n${row('Choir')}\n${row('Home')}\n- button "${name}" [ref=e1]`)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const [selected] = describeStep(asked, reading)
  expect(selected).toEqual({ label: 'Selected', value: 'Choir\nHome', ...(folds && { folds }) })
})

it('tells which ticked rows the page of a button was opened for', () => {
  const row = (name: string, ref: string) => `- row:\n  - checkbox [ref=${ref}]\n  - cell "${name}"`
  const outline = `${row('Sami', 'e2')}\n${row('Jonas', 'e3')}\n${row('Mara', 'e4')}\n- button "Edit" [ref=e5]`
  const ticked = outline.replace('[ref=e2]', '[checked] [ref=e2]').replace('[ref=e4]', '[checked] [ref=e4]')
  const list = { ...readingOf(ticked), address: '/members', document: 'one' }
  const form = {
    ...readingOf('- textbox "Fee": 5\n- button "Save" [ref=e1]'),
    address: '/members',
    document: 'two',
  }
  const chain = new PressChain()
  chain.press(list.elements.get('e5'), list)
  chain.see(form)
  const { openedThing } = chain
  const asked = { pressed: form.elements.get('e1'), isPurchase: false, isKey: false, openedThing }
  expect(describeStep(asked, form)).toContainEqual({ label: 'Selected', value: 'Sami\nMara' })
})

it('tells a selected row once, also where the list shows something else of it since', () => {
  const list = (shown: string) => `- table:
  - row [selected]:
    - cell "Library"
    - cell "${shown}"
    - link "Books are due"
  - row:
    - cell "Ben"
    - cell "4 May"
    - link "Lake"
- button "Move to…" [ref=e2]`
  const before = readingOf(list('3 May'))
  const now = readingOf(`${list('320 B')}\n- menu [ref=e3]:\n  - menuitem "Junk" [ref=e1]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e2'), before)
  chain.see(now)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(details.filter(({ label }) => label === 'Selected')).toHaveLength(1)
})

it('takes no switch that is on for a selected row where most others hold a number or a text', () => {
  const row = (name: string, value: string) =>
    `  - generic:\n    - text: ${name}\n    - ${value}\n    - button "edit"`
  const rows = [
    row('Door lock', 'checkbox [checked]'),
    row('Lamp', 'checkbox'),
    ...['Heating', 'Boiler', 'Awning'].map(name => row(name, 'text: 21')),
  ]
  const page = `- main:\n  - generic:\n${rows.join('\n').replace(/^/gm, '  ')}\n  - button "Add" [ref=e1]`
  expect(read(page).join()).not.toContain('Selected')
})

it('leaves out the list that another button beside the selected rows is for', () => {
  const row = (name: string, flag = '') =>
    `    - row:\n      - cell:\n        - checkbox${flag}\n      - cell "${name}"\n      - button "Edit"`
  const page = `- main:
  - table:
${row('carts', ' [checked]')}
${row('orders')}
  - group:
    - button "Empty" [ref=e1]
    - paragraph:
      - text: Move to
      - combobox: shop
      - button "Move"`
  expect(read(page)).toEqual(['Selected: carts'])
  expect(read(page.replace(' [ref=e1]', '').replace('"Move"', '"Move" [ref=e1]'))).toContain('Move to: shop')
})

it('tells of the rows of a list in a dialog only those that are ticked, and once', () => {
  const row = (name: string, tick = '') => `    - generic:
      - checkbox${tick}
      - text: 1 May
      - generic: ${name}
      - text: "40.00"`
  const dialog = `- dialog "Import":
  - generic:
${row('Aunt Berta')}
${row('Grandpa Olle', ' [checked]')}
  - button "Import" [ref=e1]`
  expect(read(dialog)).toEqual(['Page: Import', 'Still ticked: 1 May · Grandpa Olle · 40.00'])
})

it('takes rows that came ticked below a box for all of them as selected, and a box among fields as ticked', () => {
  const row = (name: string, box: string) =>
    `  - row:\n    - cell:\n      - checkbox ${box} [box=1,1,9,9]\n    - cell "${name}"`
  const head = '  - row:\n    - columnheader:\n      - checkbox "All" [checked]\n    - columnheader "Subject"'
  const list = `- table:\n${head}\n${row('Bus', '[ref=e2] [checked]')}\n${row('Keys', '[ref=e3]')}\n- button "Update" [ref=e1]`
  const facts = { ...NO_FACTS, preset: ['1,1,9,9'] }
  const reading = readingOf(list, facts)
  const pressed = reading.elements.get('e1')
  expect(describeStep({ pressed, isPurchase: false, isKey: false }, reading)).toContainEqual({
    label: 'Selected',
    value: 'Bus',
  })
  const user = `- list:
  - listitem:
    - text: Name
    - textbox "Name": Tom
  - listitem:
    - text: Administrator
    - checkbox "Administrator" [checked]
  - listitem:
    - text: Team
    - textbox "Team": Garden
- button "Save" [ref=e1]`
  expect(read(user)).toEqual(['Name: Tom', 'Team: Garden', 'Still ticked: Administrator'])
})

it('takes no row of a form laid out as a table for what its box selects', () => {
  const form = `- table:
  - row:
    - cell "Name:"
    - cell:
      - textbox "Name:": Rosa
  - row:
    - cell "Active:"
    - cell:
      - checkbox "Active:" [checked]
- button "Save" [ref=e1]`
  expect(read(form)).toEqual(['Name: Rosa', 'Still ticked: Active'])
})

it('names the selected row where each row is a table of its own', () => {
  const row = (name: string, looks = '') =>
    `- table${looks}:\n  - rowgroup:\n    - row:\n      - cell "${name}"`
  const rows = [row('Summer concert'), row('Dance evening', ' [looks-selected]')].join('\n')
  expect(read(`${rows}\n- button "Remove" [ref=e1]`)).toContain('Selected: Dance evening')
})

it('takes the place where a dialog was opened, which looks selected in the menu, for no selected row', () => {
  const page = `- list:
  - listitem [looks-selected]:
    - link "Structure"
    - link "medicines"
  - listitem:
    - link "Structure"
    - link "owners"
- main:
  - text: Create an index
  - button "Go" [ref=e2]`
  const address = 'https://shop.example/index.php?route=/table/structure&db=vet&table=medicines'
  const chain = new PressChain()
  const before = { ...readingOf(page), address }
  chain.press(before.elements.get('e2'), before)
  const dialog = `${page}\n- dialog "Add index" [ref=e6]:\n  - textbox "Index name:": by_expiry\n  - button "Go" [ref=e1]`
  const now = { ...readingOf(dialog), address }
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(told).toContainEqual({ label: 'Open now', value: 'medicines' })
  expect(told.some(({ label }) => label === 'Selected')).toBe(false)
})

it('names few of many rows that are selected beside the one whose own button is pressed', () => {
  const row = (name: string, ref: string) => `  - row:
    - cell:
      - checkbox [checked]
    - cell "${name}"
    - cell:
      - button "Delete" [ref=${ref}]`
  const list = (names: readonly string[]) =>
    `- table:\n${names.map((name, index) => row(name, `e${index + 1}`)).join('\n')}`
  const names = ['Ann', 'Ben', 'Clara', 'Dora']
  expect(read(list(names))).toEqual(['In the row of: Ann', 'May be meant, too: Ben\nClara\nDora'])
  expect(read(list([...names, 'Eve']))).toContain('May be meant, too: Ben\nClara\nand 2 more')
})

it('tells the rows that all came ticked, and those left of them, also where more than one field is filled in below', () => {
  const told = (unticked: boolean) => {
    const row = (name: string, ref: string, isOff = false) => `  - row:
    - cell:
      - checkbox${isOff ? '' : ' [checked]'} [ref=${ref}]
    - cell:
      - link "${name}" [ref=${ref}0]:
        - /url: /tickets/${ref}
    - cell "new"`
    const outline = (isOff: boolean) => `- table:
${row('Hall on 12 March', 'e2')}
${row('Hall on 19 March', 'e3', isOff)}
${row('Piano tuning', 'e4')}
- combobox "Kind" [ref=e5]:
  - option "Comment" [selected]
- textbox "Subject" [ref=e6]: Changes
- textbox "Text" [ref=e7]: Dear all
- button "Update" [ref=e1]`
    const before = readingOf(outline(false))
    const page = unticked ? readingOf(outline(true), undefined, before.elements) : before
    const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false }
    return describeStep(asked, page)
      .filter(({ label }) => label === 'Selected')
      .map(({ value }) => value.split('\n').map(line => line.split(' · ')[0]))
  }
  expect(told(false)).toEqual([['Hall on 12 March', 'Hall on 19 March', 'Piano tuning']])
  expect(told(true)).toEqual([['Hall on 12 March', 'Piano tuning']])
})
