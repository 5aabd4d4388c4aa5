import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import type { AskedStep } from './Scene.ts'

it.each([
  ['its page had it ready before', ''],
  ['one of its entries opened more', 'e5'],
])('names what a menu was opened for by a right click, also where %s', (_, entry) => {
  const reading = readingOf(`- generic:
  - list:
    - link "Film club (2)"
    - link "Music (2)" [ref=e2]
  - row [looks-selected]: Choir concert
  - list [ref=e3]:
    - link "Add category…"
    - listitem [ref=e4]:
      - link "Category" [ref=e5]
      - list:
        - link "Remove category" [ref=e1]`)
  const chain = new PressChain()
  chain.press(reading.elements.get('e2'), reading, { isRightClick: true })
  if (entry) chain.press(reading.elements.get(entry), reading)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(told.map(({ value }) => value)).toEqual(['Category', 'Music (2)'])
})

it.each([
  ['the sum that a dialog proposed and nobody changed, for what it leads to', '', 'All reconciled!', []],
  [
    'what is missing from a sum that was entered, and not the dialog for that as a thing',
    '850.00',
    'Your cleared balance needs +49.10',
    ['The page says: Your cleared balance needs +49.10'],
  ],
])('tells %s', (_, sum, says, more) => {
  // What lay under the dialog comes back with other references.
  const page = (start: number, bar = '', dialog = '') =>
    readingOf(`- generic [ref=e2]:
  - heading "Petra Current" [ref=e${start}]
  - button "Filter" [ref=e${start + 1}]
  - button "Reconcile" [ref=e${start + 2}]
  - button "Menu" [ref=e${start + 3}]
${bar}
${dialog}`)
  const dialog = `- dialog [ref=e3]:
  - text: "Balance to reconcile with:"
  - textbox [ref=e4]: 800.90
  - button "Reconcile" [ref=e5]`
  const bar = `  - generic [ref=e6]:
    - text: ${says}
    - button "Done reconciling" [ref=e1]`
  const chain = new PressChain()
  const before = page(10)
  chain.press(before.elements.get('e12'), before)
  const asked = page(20, '', dialog)
  chain.see(asked)
  if (sum) chain.enter([{ label: 'Balance to reconcile with', value: sum, ref: 'e4', before: '800.90' }])
  chain.press(asked.elements.get('e5'), asked)
  const reading = page(30, bar)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  const proposed = sum ? [] : ['Balance to reconcile with: 800.90']
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    ...(sum ? ['Page: Petra Current'] : []),
    ...proposed,
    ...(sum ? [] : ['Page: Petra Current']),
    ...more,
  ])
})

it('tells of a setting in a dialog that an unnamed link of a thing opened, though it stands in a row', () => {
  const page = (dialog: string) => `- main:
  - listitem [ref=e2]:
    - text: Garden light
    - button "More" [ref=e3]
  - listitem [ref=e4]:
    - text: Garage door
    - button "More" [ref=e5]
${dialog}`
  const chain = new PressChain()
  const before = readingOf(page(''))
  chain.press(before.elements.get('e3'), before)
  const reading = readingOf(
    page(`- dialog [ref=e6]:
  - list [ref=e7]:
    - listitem [ref=e8]:
      - text: Hide it
      - checkbox "Hide it" [checked] [ref=e9]
    - listitem [ref=e10]:
      - text: On the dashboard
      - checkbox "On the dashboard" [ref=e11]
  - button "Close" [ref=e1]`),
  )
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  const lines = told.map(({ label, value }) => `${label}: ${value}`)
  expect(lines.slice(0, 2)).toEqual(['Which one: Garden light', 'Still ticked: Hide it'])
})

it('tells of somebody new nothing of those whose list the button stands above, and a cross beside a group as that', () => {
  const cards = (names: readonly string[], at: number) =>
    names
      .map((name, index) => {
        const ref = at + index * 10
        return `    - generic [ref=e${ref}]:
      - generic [ref=e${ref + 1}]:
        - button [ref=e${ref + 2}]
        - button [ref=e${ref + 3}]
      - text: ${name}
      - generic [ref=e${ref + 4}]:
        - text: Family
        - button [ref=e${ref + 5}]`
      })
      .join('\n')
  const page = `- main [ref=e2]:
  - generic [ref=e3]:
    - button [ref=e4]
    - heading "Groups" [ref=e5]
${cards(['Everyone', 'Guests'], 20)}
  - generic [ref=e6]:
    - button [ref=e7]
    - heading "Users" [ref=e8]
${cards(['Ben', 'Clara'], 50)}`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e7'), before)
  const reading = readingOf(`${page}
- dialog "New user" [ref=e90]:
  - textbox "Name" [ref=e91]: Dora
  - button "Save" [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const tell = (asked: Pick<AskedStep, 'pressed' | 'opening'>) =>
    describeStep({ isPurchase: false, isKey: false, ...asked }, reading).map(each => each.value)
  expect(tell({ pressed, opening })).toEqual(['New user', 'Dora'])
  expect(tell({ pressed: reading.elements.get('e65') })).toEqual(['Family', 'Clara'])
})

it('names the thing whose value was pressed where several are called the same, whatever stands there', () => {
  const row = ([name, value]: readonly [string, string], index: number) => `    - generic [ref=e${index}3]:
      - generic [ref=e${index}4] [box=8,8,90,30]: heating
      - generic [ref=e${index}5] [box=98,8,0,30]: ${name}
      - gridcell [ref=e${index}6]:
        - generic [ref=e${index}7]: ${value}
      - generic [ref=e${index}8]: "12"
      - generic [ref=e${index}9]: "%"`
  const things = [
    ['Bath Heating', '28'],
    ['Garden Heating', '35'],
    ['Cellar Heating', '12'],
  ] as const
  const page = `- main [ref=e2]:\n  - generic [ref=e3]:\n${things.map(row).join('\n')}`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e16'), before)
  const reading = readingOf(`${page}
- dialog "Write value" [ref=e90]:
  - spinbutton "Value" [ref=e91]: 40
  - button "Set value" [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const [thing] = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(thing?.value).toBe('heating · Garden Heating · 12 %')
})

it('tells the card in whose corner a dialog was opened, also where that shows buttons of its own under the mouse', () => {
  const plain = (name: string, at: number) => `  - generic [ref=e${at}]:
    - text: ${name}
    - text: 3
    - button [ref=e${at + 1}]`
  const under = `  - generic [ref=e40]:
    - generic [ref=e41]:
      - generic [ref=e42]:
        - button [ref=e43]
        - button [ref=e44]
      - text: Hall
    - generic [ref=e45]:
      - button [ref=e46]
      - button [ref=e47]`
  const cards = (third: string) =>
    ['- generic [ref=e2]:', plain('Balcony', 20), plain('Bathroom', 30), third, plain('Study', 50)].join('\n')
  const chain = new PressChain()
  const before = readingOf(cards(plain('Hall', 40)))
  chain.press(before.elements.get('e31'), before)
  const page = readingOf(cards(under))
  chain.press(page.elements.get('e46'), page)
  const reading = readingOf(`${cards(under)}
- dialog "New room" [ref=e90]:
  - button "Guest room" [ref=e91]
  - button "Cellar" [ref=e92]`)
  const pressed = reading.elements.get('e91')
  const opening = pressed && chain.openingOf(pressed, reading)
  const card = describeStep({ isPurchase: false, isKey: false, pressed, opening }, reading)
  expect(card).toContainEqual({ label: 'Which one', value: 'Hall' })
})

it('takes no page that an entry of a menu led to for the thing of a dialog there', () => {
  const menu = `- navigation [ref=e2]:
${['Status', 'Devices', 'Logs', 'Help'].map((name, at) => `  - menuitem "${name}" [ref=e${at + 10}]`).join('\n')}`
  const devices = `${menu}
- main [ref=e3]:
  - heading "Devices" [ref=e4]
  - link [ref=e5]
  - text: Garden light`
  const chain = new PressChain()
  const [before, after] = [readingOf(menu), readingOf(devices)]
  chain.press(before.elements.get('e11'), before)
  chain.press(after.elements.get('e5'), after)
  const reading = readingOf(`${devices}
- dialog [ref=e6]:
  - heading "Garden light" [ref=e7]
  - textbox "Name" [ref=e8]: Lamp
  - button "Close" [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  const lines = told.map(({ label, value }) => `${label}: ${value}`)
  expect(lines).toEqual(['Page: Garden light', 'Opened on: Devices', 'Name: Lamp'])
})

it('takes a dialog of nothing but buttons for a menu of its page', () => {
  const menu = `- main:
  - heading "Savings"
- dialog "Account menu":
  - button "Export"
  - button "Link account"
  - button "Close account" [ref=e1]`
  expect(read(menu)).toEqual(['Page: Savings'])
})

it('tells a link that only says what it does as pressed, and not as the thing that its dialog is for', () => {
  const page = `- generic [ref=e9]:\n  - link "Empty the table (ALL)" [ref=e1]:\n    - /url: "#"`
  const [before, after] = [page, `${page}\n- dialog "Confirm" [ref=e2]:\n  - button "OK" [ref=e3]`].map(
    outline => readingOf(outline),
  )
  if (!before || !after) throw new Error('There is no page.')
  const chain = new PressChain()
  chain.press(before.elements.get('e1'), before, { isPlainClick: true })
  const pressed = after.elements.get('e3')
  const opening = pressed && chain.openingOf(pressed, after)
  const [first] = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(first).toMatchObject({ label: 'Pressed', value: 'Empty the table (ALL)' })
})

const ACCOUNTS = (panel = '') => `- table:
  - row [ref=e2]:
    - cell "Savings" [ref=e3]
    - cell "2001 €" [ref=e4]
    - cell [ref=e5]:
      - button "New transfer" [ref=e6]${panel}
  - row [ref=e7]:
    - cell "Holiday" [ref=e8]
    - cell "75 €" [ref=e9]
    - cell [ref=e10]:
      - button "New transfer" [ref=e11]`
const PANEL = `
- generic [ref=e12]:
  - generic [ref=e13]:
    - text: Pay to
    - textbox [ref=e14]: Tom
  - generic [ref=e15]:
    - text: Amount
    - textbox [ref=e16]: "7500"
  - button "Transfer" [ref=e1]`

it.each([
  ['below the list', ACCOUNTS() + PANEL],
  ['in the row', ACCOUNTS(PANEL.replaceAll('\n', '\n      '))],
  ['in a row of its own', ACCOUNTS(PANEL.replace('generic', 'row').replaceAll('\n', '\n  '))],
])('tells all fields of what a press opened %s, and for what', (_, outline) => {
  const [before, after] = [readingOf(ACCOUNTS()), readingOf(outline)]
  const chain = new PressChain()
  chain.press(before.elements.get('e6'), before)
  // Something else was agreed to meanwhile.
  chain.press(after.elements.get('e8'), after, { isConsequential: true })
  chain.sent(() => false)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: true, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'In the row of: Savings · 2001 €',
    'Pay to: Tom',
    'Amount: 7500',
  ])
})

it.each([
  ['a list that is drawn anew', 'e8', '', 'e802', ['Which one: plan.txt', 'Page: Files']],
  [
    'a notice',
    'e9',
    'A phone wants to connect.',
    'e71',
    ['Page: Files', 'The page says: A phone wants to connect.'],
  ],
])('tells of %s nothing that a dialog asked which has closed over it', (_, ref, notice, button, lines) => {
  const menu = Array.from({ length: 12 }, (_, at) => `  - link "Part ${at}" [ref=e${at + 20}]`).join('\n')
  const files = (names: readonly string[], ref: string) => `- navigation [ref=e5]:
${menu}
- main:
  - heading "Files" [level=1]
  - generic [ref=${ref}0]:
${names
  .map(
    (name, at) =>
      `    - generic [ref=${ref}${at}1]:\n      - text: ${name}\n      - button "delete" [ref=${ref}${at}2]`,
  )
  .join('\n')}`
  const before = readingOf(files(['plan.txt', 'bill.txt'], 'e9'))
  const asking = readingOf(`- dialog "Delete bill.txt" [ref=e3]:
  - heading "Delete bill.txt"
  - text: Are you sure?
  - button "Delete" [ref=e4]`)
  const after = readingOf(`${files(['plan.txt', 'note.txt'], ref)}
  - generic [ref=e70]:
    - text: ${notice}
    - button "Ignore" [ref=e71]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e912'), before)
  chain.press(asking.elements.get('e4'), asking, { isConsequential: true })
  const pressed = after.elements.get(button)
  const opening = pressed && chain.openingOf(pressed, after)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual(lines)
})

it('calls a row that a press turned into fields what it was called before', () => {
  const row = (cells: string) => `- table [ref=e2]:
  - row [ref=e3]:
    - cell "Ann Lee"
    - button "Edit"
  - row [ref=e${cells.length}]:${cells}
  - row [ref=e5]:
    - cell "Clara Lind"
    - button "Edit"`
  const before = readingOf(row('\n    - cell "Ben Okafor"\n    - button "Edit" [ref=e6]'))
  const after = readingOf(
    row('\n    - cell:\n      - textbox "Name" [ref=e7]: Bob\n    - button "Save" [ref=e1]'),
  )
  const chain = new PressChain()
  chain.press(before.elements.get('e6'), before)
  chain.press(after.elements.get('e7'), after)
  const lastPressed: PressChain['lastPressed'] = isMeant => chain.lastPressed(isMeant)
  const asked = { pressed: after.elements.get('e1'), isPurchase: false, isKey: false, lastPressed }
  const details = describeStep(asked, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'In the row of: Ben Okafor',
    'Name: Bob',
  ])
})

/** A program that shares folders, with several panels of the same rank and a dialog to change one of them. */
const FOLDERS = `  - navigation:
    - list:
      - listitem:
        - link "Actions" [opens] [ref=e2]
        - list:
          - listitem:
            - link "Show ID"
          - listitem:
            - link "Shutdown" [ref=e3]
  - generic:
    - heading "Set a password" [level=3]
    - text: Nobody has set one yet.
    - button "Settings"
    - button "OK"
  - generic:
    - heading "New folder" [level=3]
    - text: Ben wants to share "Songs". Add it?
    - button "Add" [ref=e4]
    - button "Ignore"
  - generic:
    - heading "New folder" [level=3]
    - text: Ben wants to share "Films". Add it?
    - button "Add"
    - button "Ignore"`

it('tells of a panel or a menu nothing that stands in another panel', () => {
  const { elements, root, ...rest } = readingOf(`- generic:\n${FOLDERS}`)
  const told = (ref: string) => {
    const asked = { pressed: elements.get(ref), isPurchase: false, isKey: false }
    return describeStep(asked, { ...rest, elements, root, title: 'Folders' })
  }
  expect(told('e4').map(({ value }) => value)).toEqual(['New folder · Ben wants to share "Songs". Add it?'])
  expect(told('e3')).toEqual([{ label: 'Page', value: 'Folders' }])
})

it.each([
  ['alone', ''],
  ['above other notices', FOLDERS],
])(
  'tells of a new thing what the notice says that it was opened from, also on a later tab: %s',
  (_, others) => {
    const notice = `- generic:
  - generic [ref=e20]:
    - heading "New Device 15:26" [level=3]
    - paragraph: Device "vm" (W2FEWPE at 127.0.0.1) wants to connect. Add new device?
    - generic:
      - button "Add Device" [ref=e21]
      - button "Ignore"
      - button "Dismiss"
${others}
  - generic:
    - heading "Folders" [level=3]
    - button "Family"
    - button "Pause All"`
    const dialog = `${notice}
  - dialog [ref=e22]:
    - heading "Add Device (vm)" [level=4]
    - list:
      - listitem:
        - link "General"
      - listitem:
        - link "Sharing"
    - paragraph: Unshared Folders
    - checkbox "Family" [checked] [ref=e23]
    - button "Save" [ref=e1]
    - button "Close"`
    const chain = new PressChain()
    const before = readingOf(notice)
    chain.press(before.elements.get('e21'), before)
    const now = readingOf(dialog)
    const pressed = now.elements.get('e1')
    const told = read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
    expect(told).toContain(
      'The page asks: Device "vm" (W2FEWPE at 127.0.0.1) wants to connect. Add new device?',
    )
  },
)

it('tells all that is ticked and no longer ticked in a dialog whose button stands outside its form', () => {
  const row = (name: string, ref: string, state: string) => `        - generic:
          - generic [cursor=pointer]:
            - checkbox "${name}"${state} [ref=${ref}]
            - text: ${name}
          - textbox "Password, if untrusted" [form=1]`
  const dialog = (states: readonly string[]) => `- generic:
${FOLDERS}
  - dialog:
    - heading "Edit folder (Songs)" [level=4]
    - form:
      - paragraph: Choose with whom to share it.
      - generic:
${['Laptop', 'Phone', 'Server'].map((name, index) => row(name, `e1${index}`, states[index] ?? '')).join('\n')}
    - button "Save" [ref=e1]`
  const chain = new PressChain()
  const before = readingOf(dialog(['', '', ' [checked]']))
  chain.press(before.elements.get('e12'), before)
  const now = readingOf(dialog([' [checked]', ' [checked]']), NO_FACTS, chain.boxesOn(''))
  const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false }
  const told = describeStep({ ...asked, lastPressed: isMeant => chain.lastPressed(isMeant) }, now)
  expect(told.slice(0, 3)).toEqual([
    { label: 'Page', value: 'Edit folder (Songs)' },
    { label: 'Ticked', value: 'Laptop, Phone' },
    { label: 'No longer ticked', value: 'Server' },
  ])
})

it('takes neither the link to a page nor what was chosen in a list for the thing that a dialog is about', () => {
  const frame = `- navigation:
  - link "Enums" [ref=e2]:
    - /url: "#enums"
${Array.from({ length: 9 }, (_, index) => `  - link "Page ${index}" [ref=e3${index}]`).join('\n')}`
  const dialog = `${frame}
- dialog [ref=e4]:
  - heading "New room" [ref=e5]
  - combobox "Size" [ref=e6]`
  const pages = [
    ['e2', `${frame}\n- main [ref=e7]`],
    ['e8', `${frame}\n- button "Add new" [ref=e8]`],
    ['e6', dialog],
    ['e9', `${dialog}\n- listbox [ref=e10]:\n  - option "Large" [ref=e9]`],
  ] as const
  const chain = new PressChain()
  for (const [ref, outline] of pages) {
    const page = { ...readingOf(outline), address: ref === 'e2' ? '/' : '/#enums' }
    chain.press(page.elements.get(ref), page)
  }
  const now = { ...readingOf(`${dialog}\n  - button "Save" [ref=e1]`), address: '/#enums' }
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const told = describeStep(
    { pressed, isPurchase: false, isKey: false, opening, entries: chain.entries() },
    now,
  )
  expect(told.map(({ label }) => label)).not.toContain('Which one')
})

it('names what a dialog was opened for, and no icons, cut names or calendars that only show', () => {
  const list = `- generic [ref=e2]:
  - list [ref=e3]:
    - listitem [ref=e4]:
      - checkbox "Show" [checked] [ref=e5]
      - paragraph [ref=e6]: My calendar
  - generic [ref=e7] [cursor=pointer]:
    - generic [ref=e8]: Choir
    - img "access_time" [ref=e9]
    - generic [ref=e10]: 18:00`
  const dialog = `
  - dialog "place event ..." [ref=e11]:
    - generic [ref=e12]: Tuesday, January 12
    - button "Delete" [expanded] [ref=e13]:
      - text: Delete
      - menu [ref=e14]:
        - menuitem "All of them" [ref=e1]`
  const [before, after] = [readingOf(list), readingOf(list + dialog)]
  const chain = new PressChain()
  chain.press(before.elements.get('e7'), before, { isPlainClick: true })
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Which one: Choir 18:00',
    'The page says: Tuesday, January 12 · Delete',
  ])
})

it.each([
  ['dialog', 'e2', '', 'Opened on', 'Mia Wolf · Graz'],
  ['dialog', 'e2', '- heading "Mia Wolf" [level=1]\n', 'Opened on', 'Mia Wolf · Graz'],
  ['dialog', 'e7', '- heading "K89KA8VV" [level=1]\n', 'Opened on', 'K89KA8VV · Tom Rees'],
  ['generic', 'e2', '- heading "Edit item" [level=1]\n', 'Page', 'Mia Wolf · Graz » Edit item'],
])('names what a page was opened for in the %s that asks about it', (role, opener, heading, label, value) => {
  const page = (outline: string) => ({ ...readingOf(outline), address: '/', document: 'one' })
  const row = (name: string, town: string, ref: string) =>
    `- row:\n  - cell "${ref.slice(1)}"\n  - link "${name}" [ref=${ref}]\n  - cell "${town}"\n  - cell "Member"`
  const rows = [
    row('Mia Wolf', 'Graz', 'e2'),
    row('Mia Wolf', 'Wels', 'e3'),
    row('K89KA8VV', 'Tom Rees', 'e7'),
  ]
  const list = page(rows.join('\n'))
  const contact = `${heading}- textbox "Note" [ref=e4]\n- button "Delete" [ref=e5]`
  const asking = page(`${contact}\n- ${role} [ref=e6]:\n  - text: Are you sure?\n  - button "OK" [ref=e1]`)
  const chain = new PressChain()
  chain.press(list.elements.get(opener), list)
  const before = page(contact)
  chain.press(before.elements.get('e5'), before)
  chain.see(asking)
  const pressed = asking.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, asking)
  const { openedThing } = chain
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening, openedThing }, asking)
  expect(details).toContainEqual({ label, value })
  expect(details.map(each => each.label)).not.toContain('Careful')
})

const LISTED = '\n- text: Accounts\n- button "Add" [ref=e5]\n- button "Sort" [ref=e6]'

it('calls what a dialog was opened on by the name that it was given there', () => {
  const page = (name: string, more = '', address = '/accounts/7') => ({
    ...readingOf(`- link "Help":
  - /url: /help
- link "${name}" [ref=e2]:
  - /url: /accounts/7${more}`),
    address: `http://site.example${address}`,
  })
  const [list, account] = [page('Savings', LISTED, '/'), page('Holidays', '\n- button "Close" [ref=e3]')]
  const asking = page('Holidays', '\n- dialog [ref=e4]:\n  - text: Are you sure?\n  - button "OK" [ref=e1]')
  const chain = new PressChain()
  chain.press(list.elements.get('e2'), list)
  chain.press(account.elements.get('e3'), account)
  chain.see(asking)
  const pressed = asking.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, asking)
  expect(read(asking, { opening, openedThing: chain.openedThing })).toContain('Opened on: Holidays')
})

it.each(['dialog', 'generic'])('names in a %s the one thing whose fields are on the page below', role => {
  const page = (outline: string) => ({ ...readingOf(outline), address: 'http://site.example/boats/3' })
  const form = `- heading "Edit boat" [level=1]
- button "Archive" [ref=e2]
- spinbutton "Rent": "60"
- textbox "Name": Old Tom
- textbox "Harbour": North pier`
  const before = page(form)
  const asking = page(`${form}\n- ${role} [ref=e3]:\n  - text: Are you sure?\n  - button "OK" [ref=e1]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e2'), before)
  chain.see(asking)
  const pressed = asking.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, asking)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, asking)
  expect(details).toContainEqual({ label: 'Name', value: 'Old Tom' })
  expect(details.filter(({ folds }) => !folds).map(({ label }) => label)).not.toContain('Harbour')
})

it('takes no entry of a menu that adds something for the thing that its dialog is about', () => {
  const button = '- button "Add objects" [ref=e2]'
  const page = readingOf(button)
  const menu = readingOf(`${button}\n- dialog [ref=e4]:\n  - menuitem "From text" [ref=e3]`)
  const dialog = readingOf(
    `${button}\n- dialog "Insert them here" [ref=e5]:\n  - textbox [ref=e6]: "{}"\n  - button "Import" [ref=e1]`,
  )
  const chain = new PressChain()
  chain.press(page.elements.get('e2'), page)
  chain.press(menu.elements.get('e3'), menu)
  const pressed = dialog.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, dialog)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, dialog)
  expect(told[0]).toEqual({ label: 'Menu', value: 'Add objects » From text' })
})

it('takes neither a field, nor an entry of a menu or its icon for the thing of a dialog', () => {
  const form = (button: string) => `- main [ref=e20]:
  - heading "Garden plugin" [ref=e21]
  - list [ref=e22]:
    - listitem [ref=e23]:
      - text: Full name
      - textbox "Full name" [ref=e24]: Tom
  - link "Plugin actions dropdown" [ref=e25] [box=9,9,16,16]
${button}`
  const menu = '  - generic [ref=e26]:\n    - button "Plugin config" [ref=e27]'
  const dialog = '- dialog [ref=e28]:\n  - textbox "Night" [ref=e29]: "22:00"\n  - button "Save" [ref=e1]'
  const toldAfter = (...presses: readonly (readonly [ref: string, page: string])[]) => {
    const chain = new PressChain()
    for (const [ref, outline] of presses) {
      const page = readingOf(outline)
      chain.press(page.elements.get(ref), page)
    }
    const reading = readingOf(form(dialog))
    const pressed = reading.elements.get('e1')
    const opening = pressed && chain.openingOf(pressed, reading)
    return describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  }
  for (const told of [toldAfter(['e25', form('')], ['e27', form(menu)]), toldAfter(['e24', form('')])]) {
    expect(told).toContainEqual({ label: 'Night', value: '22:00' })
    expect(told.map(({ label }) => label)).not.toContain('Which one')
  }
})

it('tells of a part that was opened for a thing only that thing, and not a notice above the list', () => {
  const folder = (name: string, ref: string) =>
    `    - button [ref=${ref}]:\n      - heading "${name}" [level=4] [ref=${ref}0]`
  const page = (more = '') =>
    readingOf(`- generic [ref=e2]:
  - generic [ref=e3]:
    - heading "Notice" [level=3] [ref=e4]
    - paragraph [ref=e5]: Please consider using a normal user account.
    - button "OK" [ref=e6]
  - region "Folders" [ref=e7]:
    - heading "Folders" [level=3] [ref=e8]
${folder('Songs', 'e11')}
    - generic [ref=e9]:
      - button [ref=e12]:
        - heading "Holidays" [level=4] [ref=e120]${more}
${folder('School', 'e13')}
    - button "Pause All" [ref=e14]
  - region "Devices" [ref=e15]:
    - heading "Devices" [level=3] [ref=e16]
    - button "Pause All" [ref=e17]`)
  const chain = new PressChain()
  const before = page()
  chain.press(before.elements.get('e12'), before)
  const now = page(`
      - generic [ref=e20]:
        - table [ref=e21]:
          - row [ref=e22]:
            - rowheader "Folder Path" [ref=e23]
            - cell "/home/ann/Holidays" [ref=e24]
          - row [ref=e25]:
            - rowheader "Shared With" [ref=e26]
            - cell "Ben's phone" [ref=e27]
        - generic [ref=e28]:
          - button "Pause" [ref=e1]
          - button "Edit" [ref=e29]`)
  chain.see(now)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  expect(describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)).toEqual([
    { label: 'Which one', value: 'Holidays' },
  ])
})

it('tells of “Remove” beside “Save” neither what was entered nor what explains it, and of which folder it is', () => {
  const head = (state: string, name: string, ref: number) => `  - button [ref=e${ref}]:
    - heading "${state} ${name}" [level=4] [ref=e${ref + 1}]:
      - text: ${state}
      - text: ${name}`
  const list = [
    '- main [ref=e1]:',
    head('Idle', 'Taxes', 10),
    head('Idle', 'Songs', 20),
    head('Paused', 'Bills', 30),
  ]
  const before = readingOf(list.join('\n'))
  const dialog = readingOf(`${list.join('\n')}
- dialog [ref=e40]:
  - heading "Edit folder" [ref=e41]
  - textbox [ref=e42]: "*.tmp"
  - text: "(?i)"
  - paragraph: Matches without case
  - checkbox "Laptop" [checked] [ref=e43]
  - button "Save" [ref=e44]
  - button "Remove" [ref=e45]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e10'), before)
  chain.see(dialog)
  chain.enter([{ label: '', value: '*.tmp', ref: 'e42' }])
  const told = (ref: string) => {
    const pressed = dialog.elements.get(ref)
    const opening = pressed && chain.openingOf(pressed, dialog)
    const asked = { pressed, opening, isPurchase: false, isKey: false, entries: chain.entries() }
    return describeStep(asked, dialog).flatMap(({ label, value, folds }) =>
      folds ? [] : `${label}: ${value}`,
    )
  }
  expect(told('e45')).toEqual(['Which one: Taxes · Idle', 'Page: Edit folder'])
  expect(told('e44').join()).toContain('*.tmp')
})

it('tells what a filter looks for that is given a name', () => {
  const bar = `- generic [ref=e2]:
  - generic [ref=e3]:
    - button "payee is Toy Barn" [ref=e4]
    - button "Delete condition" [ref=e5]
  - button "Unsaved filter" [ref=e6]`
  const dialog = '\n- dialog [ref=e7]:\n  - textbox "Name" [ref=e8]: Toys\n  - button "Add" [ref=e1]'
  const [before, now] = [readingOf(bar), readingOf(bar + dialog)]
  const chain = new PressChain()
  chain.press(before.elements.get('e6'), before)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  expect(read(now, { opening })).toEqual(['Next to: payee is Toy Barn', 'Name: Toys'])
})

it('tells which state a value is written for that was pressed in the only row of a drawn list', () => {
  const page = (dialog: string) => `- generic [ref=e9]:
  - generic [ref=e2] [cursor=pointer]:
    - text: heating
    - text: level.temperature
    - gridcell [ref=e3]:
      - text: "20,5"
      - text: °C
${dialog}`
  const chain = new PressChain()
  const before = readingOf(page(''))
  chain.press(before.elements.get('e3'), before)
  const now = readingOf(
    page(`- dialog "Write value" [ref=e4]:
  - spinbutton "Value" [ref=e5]: "21"
  - button "Set value" [ref=e1]`),
  )
  chain.see(now)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  expect(describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)).toContainEqual({
    label: 'Which one',
    value: 'heating · level.temperature',
  })
})

it('takes a menu that hangs on a button for no name of it, and tells all of a message that is changed nowhere else', () => {
  const menu = readingOf(`- list:
  - listitem:
    - link "Actions" [ref=e1]
    - list [ref=e2]:
      - listitem:
        - link "Delete" [ref=e3]
      - listitem:
        - link "Take" [ref=e4]`)
  const chain = new PressChain()
  chain.see(menu)
  chain.press(menu.elements.get('e1'), menu)
  const take = menu.elements.get('e4')
  const opening = take && chain.openingOf(take, menu)
  const opened = describeStep({ pressed: take, isPurchase: false, isKey: false, opening }, menu)
  expect(opened.map(({ value }) => value).join()).not.toContain('Delete')

  const told = (value: string) => {
    const page = readingOf(`- heading "Piano tuning" [level=1]
- generic:
  - combobox "Kind" [ref=e2]:
    - option "Answer to Mia" [selected]
  - textbox "Subject" [ref=e3]: Piano tuning
  - textbox "Text" [ref=e4]: ${value}
  - button "Update" [ref=e1]`)
    const entries = [{ label: 'Text', value, ref: 'e4' }]
    const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
    return describeStep(asked, page).map(({ label }) => label)
  }
  expect(told('The tuner comes on Friday at ten')).toContain('Kind')
  expect(told('Friday')).not.toContain('Kind')
})

it('tells for which row a dialog sets what that belongs to, and what it no longer does', () => {
  const chain = new PressChain()
  const row = (name: string, group: string, value: string, ref: string, y: number) => `
  - generic [ref=${ref}] [cursor=pointer] [box=0,${y},600,32]:
    - generic [box=0,${y},80,32]: ${name}
    - gridcell "${group}" [ref=${ref}1] [box=190,${y},100,32]
    - gridcell "${value}" [ref=${ref}2] [box=300,${y},100,32]
    - generic [box=420,${y},60,32]: state
    - button "delete" [box=500,${y},40,32]`
  const list = `- generic [ref=e9]:${row('oven', 'Heating', '20 °C', 'e2', 0)}${row('sauna', 'Warm rooms', '0 °C', 'e3', 32)}`
  const dialog = (heating: string, bill: string) => `${list}
- dialog "Define functions" [ref=e4]:
  - heading "Define functions" [ref=e5]
  - list [ref=e6]:
    - listitem [ref=e7]:
      - checkbox "Warm rooms"${heating} [ref=e10]
      - text: Warm rooms
    - listitem [ref=e8]:
      - checkbox "On the bill"${bill} [ref=e11]
      - text: On the bill
  - button "Apply" [ref=e1]`
  const read = (outline: string) => {
    const reading = readingOf(outline, NO_FACTS, chain.boxesOn(''))
    chain.see(reading)
    return reading
  }
  const before = read(list)
  chain.press(before.elements.get('e31'), before, { isPlainClick: true })
  read(dialog(' [checked]', ''))
  const now = read(dialog('', ' [checked]'))
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const card = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(card.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Which one: sauna · Warm rooms · 0 °C · state',
    'Ticked: On the bill',
    'No longer ticked: Warm rooms',
    'Page: Define functions',
  ])
})

it('takes a bar that came with a switch for what saves the page, and not for what the switch opened', () => {
  const page = (state: string) => `- generic [ref=e2]:
  - text: Film night
  - switch "Reading lamp" ${state}[ref=e3]`
  const chain = new PressChain()
  const before = readingOf(page('[checked] '))
  chain.press(before.elements.get('e3'), before)
  const bar = '  - generic [ref=e4]:\n    - button "Save" [ref=e1]\n    - button "Cancel" [ref=e5]'
  const reading = readingOf(`${page('')}\n${bar}`)
  const save = reading.elements.get('e1')
  expect(save && chain.openingOf(save, reading)).toBeUndefined()
})

it('tells for what a dialog was opened by a link that leads nowhere', () => {
  const page = (dialog = '') => `- main [ref=e2]:
  - listitem [ref=e3]:
    - text: Choir songs
    - link "Limit" [ref=e4] [url=#limit]
  - listitem [ref=e5]:
    - text: Garden plans
    - link "Limit" [ref=e6] [url=#limit]
${dialog}`
  const chain = new PressChain()
  const before = readingOf(page())
  chain.press(before.elements.get('e4'), before)
  const reading = readingOf(
    page(`  - generic [ref=e7]:
    - heading "Upload limit" [ref=e8]
    - textbox "Limit" [ref=e9]: "90"
    - button "Apply" [ref=e1]`),
  )
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  expect(read(reading, { opening })[0]).toBe('Which one: Choir songs')
})
