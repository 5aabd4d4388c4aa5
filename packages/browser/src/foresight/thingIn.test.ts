import { expect, it, test } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'

it('takes no other entry of a menu for a name of what its entry is for', () => {
  const menu = (other: string) => `- list:
  - link "Remove"
  - listitem:
    - link "${other}"
    - link "Rename…" [ref=e1]`
  expect([menu('Set location…'), menu('Choir concert')].map(text => read(text).join())).toEqual([
    expect.not.stringMatching(/location|Remove/),
    expect.stringContaining('Choir concert'),
  ])
})

it('names a row that is unfolded to write in it, beside others that are not', () => {
  const row = (name: string, ref: string, more = '') => `  - button "${name} Delete":
    - generic "${name}"
    - button "Delete" [ref=${ref}]
    - switch [checked]${more}`
  const field = '\n    - combobox "Setpoint": Locked\n    - textbox "Description"'
  const list = `- generic:\n${[row('Hallway lamp', 'e2'), row('Front door', 'e1', field), row('Blind', 'e3')].join('\n')}`
  expect(read(list)).toContain('Which one: Front door · Locked')
})

it('takes the row of “Save” below a text for the foot of a form, and for no thing', () => {
  const editor = `- table:
  - row:
    - cell:
      - textbox "Journal": Tyre 38.90
  - row:
    - link "File format help"
    - cell:
      - link "Go back"
      - button "Save" [ref=e1]`
  expect(read(editor)[0]).toBe('Journal: Tyre 38.90')
})

it('calls no row by the link that deletes it', () => {
  const row = (name: string, rule: string) => `    - row:
      - cell "Drop":
        - link "Drop"
      - cell:
        - textbox "Constraint name": ${name}
        - generic:
          - text: ON DELETE
          - combobox: ${rule}
        - generic:
          - text: ON UPDATE
          - combobox: NO ACTION`
  const heads = ['Actions', 'Rule'].map(name => `      - columnheader "${name}"`).join('\n')
  const rows = [row('fk_doctor', 'CASCADE'), row('fk_patient', 'RESTRICT')].join('\n')
  const told = read(`- main:\n  - table:\n    - row:\n${heads}\n${rows}\n  - button "Save" [ref=e1]`)
  expect(told).toContain('ON DELETE · fk_doctor: Rule: CASCADE')
  expect(told.join()).not.toContain('Drop:')
})

it('tells nothing that shows only while the mouse rests on a neighbour', () => {
  const offered = (folder: string, more = '') => `  - generic:
    - paragraph: Tom wants to share "${folder}". Add it?
    - generic:
      - button "Ignore"${more}
      - button "Dismiss"`
  const hint = '\n      - tooltip "Permanently add it to the list of what is ignored."'
  const page = `- generic:\n${offered('Band')}\n${offered('Travel', hint)} [ref=e1]\n${offered('Choir')}`
  expect(read(page)).toEqual(['Which one: Tom wants to share "Travel". Add it?'])
})

it('calls a thing by its name, and not only by its code, where the column of names has no room', () => {
  const row = (code: string, name: string, ref: string) => `  - generic [ref=${ref}0]:
    - generic [box=8,8,90,30]: ${code}
    - generic [box=98,8,0,30]: ${name}
    - button "Switch" [ref=${ref}]`
  const rows = [row('oven', 'Old stove', 'e1'), row('pump', 'Well', 'e2'), row('lamp', 'Porch', 'e3')]
  expect(read(`- main:\n${rows.join('\n')}`)).toEqual(['Which one: oven · Old stove'])
})

it.each([
  [
    'the one under the mouse, which alone shows its cross',
    `- main:
${['Kitchen', 'Attic']
  .map(
    room => `  - generic:
    - button
    - generic: ${room}
    - generic:
      - generic "The heating of the ${room}":
        - generic:
          - text: ${room} heating
          - generic: "4711"${room === 'Attic' ? '\n        - button [ref=e1]' : ''}
      - generic "The lamp of the ${room}":
        - generic:
          - text: ${room} lamp
          - generic: "4712"`,
  )
  .join('\n')}`,
    ['Which one: Attic heating · 4711', 'Part of: Attic'],
  ],
  [
    'that of the page, and not the words before a value',
    `- main:
  - heading "Bedtime"
  - generic [cursor=pointer] [ref=e4]:
    - text: "State of it:"
    - generic "Take over" [ref=e1]: "Off"`,
    ['Page: Bedtime', 'The page says: State of it:'],
  ],
  [
    'the open file',
    `- main:
  - heading "Scripts"
  - generic:
    - tablist:
      - tab "Doors":
        - button
      - tab "Lamps ▣" [selected]:
        - text: Lamps ▣
        - button
    - button "Save" [ref=e1]
    - textbox "Content;Press Alt+F1 for help." [ref=e2]: off()`,
    ['Page: Scripts', 'Open now: Lamps', 'Content: off()'],
  ],
])('tells which thing it is: %s', (_, page, card) => {
  expect(read(page)).toEqual(card)
})

it('tells of the open mail, and nothing that stands beside it', () => {
  const mail = (title: string) => `- main:
  - list:
    - listitem: Rent for January 850 euro
    - listitem: Photos from the lake
  - generic:
    - toolbar:
      - button "Reply"
      - button "Delete" [ref=e1]
    - heading "${title}" [level=2]
    - generic:
      - text: From
      - button "Ben Okafor"
    - paragraph: The sun shone all day.
  - complementary:
    - heading "Bills" [level=2]
    - text: 300 euro`
  expect(read(mail('Photos from the lake'))).toEqual([
    'The page says: Photos from the lake\nFrom · Ben Okafor\nThe sun shone all day.',
  ])
})

it('tells of the event in a calendar’s week, and of no other', () => {
  const day = (name: string) => `      - columnheader "${name}":
        - link "Create a New Event"
        - link "${name}"`
  const event = (time: string, title: string, ref: string) => `      - cell:
        - generic:
          - text: ${time}
          - generic:
            - link "${title}"
            - link "Edit"
            - link "Delete" [ref=${ref}]`
  const week = `- main:
  - heading "Week 1" [level=1]
  - table:
    - row:
${['Monday, 04.', 'Tuesday, 05.', 'Wednesday, 06.', 'Thursday, 07.', 'Friday, 08.'].map(day).join('\n')}
    - row:
      - cell "8:00"
${event('8:00 - 9:00', 'Dentist', 'e1')}
      - cell
${event('8:00 - 8:30', 'Call with Ben', 'e2')}
    - row:
      - cell "9:00"
${event('9:00 - 9:30', 'Yoga', 'e3')}`
  expect(read(week)).toEqual(['Which one: 8:00 - 9:00 · Dentist', 'Page: Week 1'])

  const drawn = `- main:
  - heading "Week 1" [level=1]
${'  - generic: Meeting of the whole garden club\n'.repeat(6)}  - generic:
    - generic: Dentist
    - button "Delete" [ref=e1]`
  expect(read(drawn)).toContain('Next to: Dentist')
})

it('takes no card for what a bar below all of them is about', () => {
  const card = (name: string, mark = '') => `  - generic:
    - heading "${name}" [level=2]
    - checkbox${mark}
    - button "Edit"`
  const bar = '  - generic:\n    - button "Delete" [ref=e1]'
  const cards = (mark: string) => `- main:\n${card('Old club', mark)}\n${card('Bakery')}\n${bar}`
  expect(read(cards(' [checked]'))).toEqual(['Selected: Old club'])
  expect(read(cards(''))).toEqual([])
})

it('tells beside what a button without a name stands', () => {
  const flow = `- generic:
  - generic:
    - generic
    - generic: Flows
  - generic:
    - generic
  - img:
    - text: New order
    - generic:
      - generic [cursor=pointer]
      - text: Orders of today
    - generic:
      - generic [ref=e1] [cursor=pointer]
      - text: Packing list`
  expect(read(flow)[0]).toBe('Which one: Packing list')
})

it('names a row of a long list in no time', () => {
  const row = (index: number) => `  - row:
    - cell "Guest ${index}"
    - cell:
      - button "Delete" [ref=e${index}]`
  const page = readingOf(
    `- table:\n${Array.from({ length: 4_000 }, (_, index) => row(index + 1)).join('\n')}`,
  )
  const start = performance.now()
  const told = describeStep({ pressed: page.elements.get('e3000'), isPurchase: false, isKey: false }, page)
  expect(told).toContainEqual({ label: 'In the row of', value: 'Guest 3000' })
  expect(performance.now() - start).toBeLessThan(2_000)
})

it('names all folders where a button below them is about all', () => {
  const folder = (name: string) => `    - generic:
      - button "${name} Up to date":
        - heading "${name}" [level=4]
        - text: Up to date`
  const page = `- main:
  - generic:
    - heading "Folders (2)" [level=3]
${folder('Photos')}
${folder('Letters')}
    - generic:
      - button "Pause all" [ref=e1]
      - button "Rescan all"
  - generic:
    - heading "This device" [level=3]
    - text: "Uptime: 2 h"`
  expect(read(page)).toEqual(['Page: Folders (2)', 'The page says: Photos\nUp to date\nLetters\nUp to date'])
})

it('names one of two cards by its heading', () => {
  const card = (name: string, ref: string) => `  - generic:
    - heading "${name}" [level=2]
    - paragraph: Found by Ben.
    - generic:
      - link "Edit":
        - /url: /edit
      - link "Keep on top"${ref}:
        - /url: /pin`
  const list = `- main:
  - text: 2 results
${card('Bakery', ' [ref=e1]')}
${card('Bakery 2025', '')}`
  expect(read(list)).toEqual(['Which one: Bakery · Found by Ben.'])
})

it('tells in a few words what stands beside a button', () => {
  const facts = ['Method · card', 'Number · o4xr4sr3si', 'Details · none', 'Sent · 12 May', 'Seen · 13 May']
  const order = `- main:
  - heading "Order 35" [level=1]
${'  - paragraph: Commands of the last week are sent on Monday.\n'.repeat(6)}  - generic:
    - generic: Payment 141,70 €
${facts.map(fact => `    - paragraph: ${fact}`).join('\n')}
    - button "Settle" [ref=e1]`
  expect(read(order)).toContain(
    'Next to: Payment 141,70 € · Method · card · Number · o4xr4sr3si · Details · none …',
  )
})

const NOTE = `- main:
  - heading "Order 35" [level=1]
  - generic:
    - text: History
    - generic:
      - generic "Collapse"
      - generic:
        - generic:
          - textbox: Call Ann first
          - button "Add a note" [ref=e1]
        - generic:
          - checkbox "Only for us" [checked]
          - generic [cursor=pointer]: Only for us
          - text: Customers don’t see it
    - button "Details"`
const LINKS = ['Lake', 'School'].map(
  (name, index) => `  - listitem:
    - heading "${name}"
    - link:
      - /url: /show/${name}
      - generic "Permalink": 1${index} May ·
      - text: permalink
    - generic "Click to select"
    - link "Delete"${index ? ' [ref=e1]' : ''}:
      - /url: /delete/${name}`,
)
const EDITED = `- main:
  - heading "Edit a link" [level=2]
  - textbox "Address": /lake
  - textbox "Title": Lake
  - textbox "Search"
  - link "Delete" [ref=e1]:
    - /url: /delete/7`

it.each([
  [
    'what is ticked beside a note',
    NOTE,
    ['Page: Order 35', 'History: Call Ann first', 'Still ticked: Only for us'],
  ],
  ['a row without what all rows say', `- list:\n${LINKS.join('\n')}`, ['Which one: School · 11 May']],
  [
    'what a link deletes that stands in its form',
    EDITED,
    ['Page: Edit a link', 'Address: /lake', 'Title: Lake'],
  ],
])('tells %s', (_, outline, told) => {
  expect(read(outline).slice(0, told.length)).toEqual(told)
})

it.each([
  [
    'menu',
    '- menu [ref=e7]:\n  - button "Delete" [ref=e1]',
    ['Page: Order 35', 'Next to: Refund 3 · 73,80 €'],
  ],
  [
    'dialog',
    '- dialog "Settle the refund" [ref=e7]:\n  - textbox "Number" [ref=e8]: R-1\n  - button "OK" [ref=e1]',
    ['Dialog: Settle the refund', 'Page: Order 35', 'Next to: Refund 3 · 73,80 €', 'Number: R-1'],
  ],
])('tells beside what the button stands that opened a %s', (_, opened, told) => {
  const order = `- main [ref=e2]:
  - heading "Order 35" [level=1] [ref=e3]
${'  - paragraph: Paid orders are sent on Monday.\n'.repeat(8)}  - generic [ref=e4]:
    - text: Refund 3
    - text: 73,80 €
    - button "…" [ref=e5]`
  const [before, after] = [readingOf(order), readingOf(`${order}\n${opened}`)]
  const chain = new PressChain()
  chain.press(before.elements.get('e5'), before)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual(told)
})

it('names a row that is a button as a whole, and its pictures by the boxes around them', () => {
  const rows = ['Mail server', 'Web server'].map(
    (name, index) => `  - heading:
    - button "${name} Stop Restart" [ref=e1${index}]:
      - text: ${name}
      - generic "Stop":
        - button [ref=e2${index}]
      - generic "Restart":
        - button [ref=e3${index}]`,
  )
  const reading = readingOf(`- main:\n${rows.join('\n')}`)
  const pressed = reading.elements.get('e31')
  expect(pressed?.name).toBe('Restart')
  expect(describeStep({ pressed, isPurchase: false, isKey: false }, reading)).toEqual([
    { label: 'Which one', value: 'Web server' },
  ])
})

it('tells who is taken out of which group', () => {
  const chip = (name: string, ref: string) => `      - generic:
        - text: ${name}
        - button [ref=${ref}]`
  const groups = `- main:
  - generic:
    - text: Administrators
    - generic:
${chip('Ann', 'e2')}
${chip('Ben', 'e1')}`
  expect(read(groups)).toEqual(['Which one: Ben', 'Part of: Administrators'])
  const user = `- main:
  - generic:
    - generic:
      - text: Ann
      - text: Gardener
    - text: "In groups:"
${chip('Administrators', 'e1')}`
  expect(read(user)).toContain('Which one: In groups: Administrators')
})

it('takes the parts of a page of settings for no rows, and their links to explanations for no names', () => {
  const part = (title: string, fields: string, ref = '') => `  - generic:
    - text: ${title}
${fields}
    - button "Go"${ref}`
  const help = `    - generic:
      - text: Engine
      - link:
        - /url: /help
        - img "Documentation"
      - combobox "Engine Documentation":
        - option "Aria" [selected]`
  const settings = `- generic:
${part('Move', '    - textbox "Database": choir')}
${part('Options', `    - textbox "Rename to": singers\n${help}`, ' [ref=e1]')}
${part('Copy', '    - textbox "Table": members')}`
  expect(read(settings).slice(0, 3)).toEqual(['Section: Options', 'Rename to: singers', 'Engine: Aria'])
})

it('names the room of a lamp that another one is called like, and what a choice among buttons is for', () => {
  const room = (name: string, refs: readonly [string, string]) => `  - generic:
    - generic: ${name}
    - generic:
      - generic:
        - generic: Ceiling light
        - checkbox [ref=${refs[0]}]
      - generic:
        - generic: Fan mode
        - generic:
          - button "Off"
          - button "Strong" [ref=${refs[1]}]`
  const page = readingOf(`- main:\n${room('Kitchen', ['e1', 'e2'])}\n${room('Bathroom', ['e3', 'e4'])}`)
  const told = (ref: string) =>
    describeStep({ pressed: page.elements.get(ref), isPurchase: false, isKey: false }, page).map(
      ({ value }) => value,
    )
  expect(told('e1')).toContain('Kitchen · Ceiling light')
  expect(told('e3')).toContain('Bathroom · Ceiling light')
  expect(told('e4').join()).toContain('Fan mode')
})

it('calls a row by the button that opens it, where nothing else tells it from the others', () => {
  const row = (name: string, ref: string) =>
    `  - row:\n    - button "${name}"\n    - link [ref=${ref}] [acts]:\n      - img "add"\n`
  const files = `- table:\n${row('Summer in Porto.mp4', 'e1')}${row('Christmas.mp4', 'e2')}`
  expect(read(files)).toEqual(['In the row of: Summer in Porto.mp4'])
})

it('takes what stands beside the head of a row for no name of that row', () => {
  const row = (head: string, ref: string, text: string) =>
    `  - row:\n    - rowheader "${head}"\n    - cell:\n      - textbox [ref=${ref}]: ${text}`
  const form = `- table:\n${row('town', 'e2', 'Graz')}\n${row('note', 'e3', 'Call')}\n- button "Save" [ref=e1]`
  const reading = readingOf(form)
  const entries = [{ label: 'town', value: 'Graz', ref: 'e2', before: 'Wien' }]
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
  expect(describeStep(asked, reading)).toContainEqual({ label: 'town', value: 'Graz (instead of Wien)' })
})

it('knows a row to write in by that, and not by the handle that all rows begin with', () => {
  const row = (name: string, flags: string) =>
    `    - row:\n      - cell "Drag to reorder"\n      - cell:\n        - checkbox${flags}\n      - cell:\n        - textbox: ${name}`
  const table = `- table:
  - rowgroup:
    - row:\n      - columnheader\n      - columnheader "Upgrade"\n      - columnheader "Name"
  - rowgroup:
${row('stable', ' [checked] [ref=e2]')}\n${row('beta', '')}`
  expect(read(`${table}\n- button "Save" [ref=e1]`).join()).toContain('stable: Upgrade')
})

test.each([
  ['Ctrl+click on a value to modify it.', []],
  ['Sends it to all members (Ctrl+Enter)', ['Hint: Sends it to all members']],
])('tells what a button’s hint says of it, and no keys: %s', (hint, told) => {
  const reading = { ...readingOf('- button "Go" [ref=e1]'), hints: new Map([['e1', hint]]) }
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const details = describeStep(asked, reading).map(({ label, value }) => `${label}: ${value}`)
  expect(details.filter(line => line.startsWith('Hint'))).toEqual(told)
})

it('tells of a row neither its pictures’ names nor the commands that only some rows have', () => {
  const row = (name: string, commands: readonly string[]) => `  - row:
    - cell "${name}"
    - link "Edit ${name}":
      - /url: /edit/${name}
${commands
  .map(
    command => `    - cell:
      - link "${command} ${command}"${name === 'payments' && command === 'Drop' ? ' [ref=e1]' : ''} [acts]:
        - /url: /sql
        - img "${command}"
        - text: ${command}`,
  )
  .join('\n')}`
  const tables = `- table:
${row('members', ['Empty', 'Drop'])}
${row('payments', ['Empty', 'Drop'])}
${row('unpaid', ['Drop'])}`
  expect(read(tables)).toEqual(['In the row of: payments'])
})

it('takes a sender whose name is also a command for a thing, and no head of a table for a selected row', () => {
  const mails = (ref = '') => `- table:
  - row:
    - cell:
      - checkbox "All" [checked]
    - columnheader "From"
    - columnheader "Subject"
  - row:
    - cell:
      - checkbox [checked]
    - cell "Library"
    - button "Delete"${ref}
  - row:
    - cell:
      - checkbox
    - cell "Home"
    - button "Delete"
- button "Delete selected"`
  expect(read(mails(' [ref=e1]'))).toEqual(['In the row of: Library'])
  expect(read(mails().replace('selected"', 'selected" [ref=e1]'))).toEqual(['Selected: Library'])
})

it('tells neither a box beside its label nor a button by its looks of which there are several', () => {
  const boxes = ['Beds', 'Tools'].map(
    (name, index) => `  - generic:
    - checkbox "${name}"${index ? ' [ref=e1]' : ''}
    - generic [cursor=pointer]: ${name}
    - button "Row menu"`,
  )
  const reading = readingOf(`- main:\n${boxes.join('\n')}`, { ...NO_FACTS, chosen: ['Row menu'] })
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told.map(({ label }) => label)).toEqual(['From now on', 'The page says'])
})

it('calls no list by its first row that can be pressed as a whole', () => {
  const row = (name: string, ref: string) => `
    - row:
      - cell "${name}"
      - button "3 May" [ref=${ref}]`
  const page = `- generic:
  - treegrid [cursor=pointer]:${row('Rent.txt', 'e2')}${row('Tax.txt', 'e3')}
- dialog "Restore":
  - paragraph: Do you want to restore this file?
  - button "Yes" [ref=e1]`
  const entries = [{ label: 'Tax.txt', value: '3 May', ref: 'e3', isChoice: true as const }]
  expect(read(page, { entries })).toContain('Entered before: Tax.txt: 3 May')
})

it('tells what a link in a column makes of a thing, by its own address', () => {
  const row = (name: string, ref: string) => `  - row:
    - cell "${name}"
    - cell:
      - link "YES"${ref}:
        - /url: /set?id=${name}&active=0`
  const list = `- table:
  - row:
    - columnheader "Alias"
    - columnheader "Active"
${row('keys', '')}
${row('tickets', ' [ref=e1]')}`
  expect(read(list)).toEqual(['From now on: Active: off', 'In the row of: tickets'])
})

it('names the only entry of a list, and not whose list it is, also where that was looked for', () => {
  const page = (look: string) => `- generic:
  - generic:
    - textbox "Filter"${look}
    - button
  - button "Bathroom" [looks-selected]
  - generic:
    - generic:
      - heading "Bathroom" [level=2]
      - button "Edit"
    - generic [box=300,200,600,50]:
      - generic:
        - paragraph: Towel warmer
      - button "Remove" [ref=e1]`
  for (const look of ['', ': bath'])
    expect(read(page(look))).toEqual(['Which one: Towel warmer', 'Page: Bathroom'])
})

it('calls the only row of a list without the links that do something with it', () => {
  const link = (name: string, ref = '') => `
      - link "${name}"${ref}:
        - img "${name}"
        - text: ${name}`
  const commands = ['Edit', 'Export', 'Drop'].map(name => link(name)).join('')
  const page = `- table:
  - rowgroup:
    - row:
      - strong: raise_fees
      - cell "PROCEDURE"${link('Execute', ' [ref=e1]')}${commands}`
  expect(read(page)).toEqual(['In the row of: raise_fees · PROCEDURE'])
})

it('names a card by its head also where that can be pressed, too', () => {
  const room = (name: string, lamp: string, ref = '') => `  - generic:
    - generic:
      - button${ref}
      - button
    - generic [cursor=pointer]: ${name}
    - text: ${lamp}`
  const rooms = [
    room('Hallway', 'Wall lamp'),
    room('Garden', 'Back door', ' [ref=e1]'),
    room('Study', 'Blind'),
  ]
  expect(read(`- generic:\n${rooms.join('\n')}`)).toContain('Which one: Garden · Back door')
})

it('takes no row for a thing that only lays out the parts of a form', () => {
  const part = (head: string, field: string) => `    - table:
      - row:
        - cell "Due in May"
      - row:
        - rowheader "${head}"
        - cell:
          - ${field}`
  const told = read(`- table:
  - row:
${part('Customer', 'combobox [ref=e1]: Ann')}
${part('Memo', 'textbox: May')}
  - row:
    - combobox: html
  - row:
    - combobox: Screen`)
  expect(told.filter(line => line.startsWith('In the row of')).join()).not.toContain('Memo')
})

it('names the entry of a menu that a page draws for a list, with a box in each and buttons in one', () => {
  const entry = (name: string) => `  - menuitem:
    - paragraph:
      - checkbox [checked]
      - text: ${name}`
  const list = `- menu:\n${entry('Bathroom on Sundays')}\n    - generic "Edit" [ref=e1]\n${entry('Awning')}`
  expect(read(list)).toContain('Which one: Bathroom on Sundays')
})

it('names a button’s own group and row, and neither what else can be done there nor what waits beside the page', () => {
  const page = `- generic [box=0,0,1280,700]:
  - heading "Members" [level=1]
  - table:
    - row:
      - cell "choir"
      - cell:
        - link:
          - /url: /rights/7
          - generic:
            - img "Edit privileges"
            - text: Edit privileges
      - cell:
        - link [ref=e1]:
          - /url: /revoke
          - img "Revoke"
  - link "Optimize table" [ref=e3]
  - group "Deactivate tracking for members":
    - button "Deactivate now" [ref=e2]
- generic [box=0,700,1280,20]:
  - generic [box=1280,730,900,48]:
    - text: SQL query console
    - text: Some error occurred while getting SQL debug info.`
  const reading = readingOf(page)
  const told = (ref: string) =>
    describeStep({ pressed: reading.elements.get(ref), isPurchase: false, isKey: false }, reading).map(
      ({ label, value }) => `${label}: ${value}`,
    )
  expect(told('e1')).toEqual(['Page: Members', 'In the row of: choir'])
  expect(told('e2')).toEqual(['Section: Deactivate tracking for members', 'Page: Members'])
  expect(told('e3').join()).not.toContain('console')
})

it.each([
  ['Ben Hill', 'Which one: Ben Hill'],
  ['All is paid!', 'The page says: All is paid!'],
])('takes “%s” beside the only button of its kind for a thing, or for what the page says', (text, line) => {
  const bar = `- generic:
  - generic [box=0,0,600,30]:
    - text: ${text}
    - button "Lock" [ref=e1]`
  expect(read(bar)).toEqual([line])
})
