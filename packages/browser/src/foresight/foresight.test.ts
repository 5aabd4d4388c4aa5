import { expect, it, test } from 'vitest'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { HARMLESS } from '../consequence/verdict.ts'
import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { isSameMeanwhile, withoutDrift } from '../session/isSameMeanwhile.ts'
import { type PageReading, readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { nameAmongAlike } from './alikeFields.ts'
import { describePassword } from './describePassword.ts'
import { describeStep } from './describeStep.ts'
import { earlierEntries } from './earlierEntries.ts'
import { labelOfBox } from './fieldLabel.ts'
import { nameOfOpened } from './openedFrom.ts'
import type { AskedStep } from './Scene.ts'
import { sentBoxes } from './sentBoxes.ts'
import { withUnnamed } from './unnamed.ts'

/** What the user reads about pressing the element e1 of an outline. */
function read(
  page: string | PageReading,
  { isPurchase = false, isKey = false, ...more }: Partial<AskedStep> = {},
) {
  const reading = typeof page === 'string' ? readingOf(page) : page
  const pressed = reading.elements.get('e1')
  if (!pressed) throw new Error('There is no e1.')
  const details = withUnnamed(describeStep({ pressed, isPurchase, isKey, ...more }, reading), 'input')
  return details.map(({ label, value }) => `${label}: ${value}`)
}

it('tells to whom a mail goes and what it says', () => {
  const mail = `- main:
  - combobox "From":
    - option "Carla <carla@home.example>" [selected]
    - option "Office"
  - combobox "To *": "dora@home.example,"
  - generic:
    - text: "Subject:"
    - textbox: Lunch?
  - generic:
    - text: What to do with "KEEP - passport scan.pdf", which is attached to this mail, once it has been sent
    - textbox: Nothing
  - textbox "Cc"
  - generic:
${['Bold', 'Italic', 'Underline', 'Inline code', 'Image', 'Help'].map(tool => `    - button "${tool}"`).join('\n')}
  - textbox "Code" [secret]: "4711"
  - checkbox "Ask for a receipt" [checked]
  - textbox:
    - text: See you at noon
    - iframe:
      - textbox: See you at noon
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual([
    'From: Carla <carla@home.example>',
    'To: dora@home.example',
    'Subject: Lunch?',
    'What to do with "KEEP - passport scan.pdf", which is attached to this mail, once…: Nothing',
    'Code: •••••• (4 characters, hidden)',
    'Entered: See you at noon',
    'Still ticked: Ask for a receipt',
  ])
})

it('tells what is entered in a part that folds under its head, though the list of heads holds that, too', () => {
  const settings = `- dialog "Advanced":
  - tablist:
    - tab "Options" [expanded]
    - tabpanel "Options":
      - spinbutton "Folders at once" [ref=e2]: "2"
    - tab "Devices"
  - button "Save" [ref=e1]`
  expect(read(settings)).toEqual(['Page: Advanced', 'Folders at once: 2'])
})

it('tells what stands above a form in a table whose page is called like its button', () => {
  const form = (page: string) => `- heading "${page}" [level=1]
- generic:
  - heading "Allowed users for Attic"
  - table:
    - rowgroup:
      - row:
        - rowheader "Users:"
        - cell:
          - textbox: anna, clara
      - row:
        - cell
        - button "Set users" [ref=e1]`
  expect(read(form('Set users'))).toEqual([
    'Section: Allowed users for Attic',
    'Page: Set users',
    'Users: anna, clara',
  ])
})

it('hides a key whose field has its name only as a text before it', () => {
  const form = `- form:
  - text: API Key
  - generic:
    - textbox: 7vqkdi9w
    - button "Generate"
  - button "Save" [ref=e1]`
  expect(read(form)).toEqual(['API Key: •••••• (8 characters, hidden)'])
})

it('tells for which of several devices a password is, by the box before it, and of which dialog', () => {
  const device = (name: string, field: string) => `      - generic:
        - generic:
          - checkbox "${name}"
          - text: ${name}
        - generic:
          - textbox ${field}`
  const reading = readingOf(`- dialog:
  - heading "Edit folder (Scores)"
  - form:
    - generic:
      - text: Shared with
${device('Ben’s phone', '"Password" [secret] [ref=e2]')}
    - generic:
      - text: Other devices
${device('Carla’s phone', '"Not shared" [disabled]')}
${device('Organ PC', '"Password" [secret] [ref=e1]')}
  - button "Save"`)
  const fields = ['e1', 'e2'].flatMap(ref => reading.elements.get(ref) ?? [])
  const page = { label: 'Page', value: 'Edit folder (Scores)' }
  expect(fields.map(field => describePassword(field, reading))).toEqual([
    [{ label: 'Which one', value: 'Organ PC' }, page],
    [{ label: 'Which one', value: 'Ben’s phone' }, page],
  ])
  const alone = readingOf(device('Ben’s phone', '"Password" [secret] [ref=e1]').replace(/^ {6}/gm, ''))
  const only = alone.elements.get('e1')
  expect(only && describePassword(only, alone)).toEqual([{ label: 'Which one', value: 'Ben’s phone' }])
})

it('tells what a ticked “Delete” is for that stands in the head of one of its page’s parts', () => {
  const form = `- main:
  - heading "Rexi"
  - form:
    - textbox "Name": Rexi
    - heading [level=3]:
      - text: "Visit: 4 May"
      - checkbox "Delete" [checked] [ref=e2]
    - textbox "Reason": Vaccination
    - button "Save" [ref=e1]`
  expect(read(form).join()).toContain('icked: Visit: 4 May · Delete')
})

it('names what was typed on another tab of a dialog also where its title follows that', () => {
  const dialog = `- dialog:
  - heading "Edit device (Anna’s new phone)"
  - checkbox "Introducer" [ref=e2]
  - button "Save" [ref=e1]`
  const entries = [{ label: 'Device name', value: 'Anna’s new phone', ref: 'e3' }]
  expect(read(dialog, { entries })).toContain('Entered before: Device name: Anna’s new phone')
})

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

it('names what a menu was opened for by a right click, also where its page had it ready before', () => {
  const reading = readingOf(`- generic:
  - list:
    - link "Film club (2)"
    - link "Music (2)" [ref=e2]
  - row [looks-selected]: Choir concert
  - list [ref=e3]:
    - link "Add category…"
    - link "Remove category" [ref=e1]`)
  const chain = new PressChain()
  chain.press(reading.elements.get('e2'), reading, { isRightClick: true })
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(told.map(({ value }) => value)).toEqual(['Music (2)'])
})

it('tells once what is searched for in a list to choose from', () => {
  const transfer = `- generic:
  - text: "Transfer this amount:"
  - textbox: "50"
  - text: "To:"
  - combobox:
    - textbox "(none)": Gift
  - button "Transfer" [ref=e1]`
  expect(read(transfer)).toEqual(['Transfer this amount: 50', 'To: Gift'])
})

it('names what a dialog asks about, also with a list to choose from, and by the heading that it shows', () => {
  const close = `- dialog "Modal dialog":
  - heading "Close Account"
  - paragraph: Are you sure you want to close Savings?
  - text: "Transfer its balance to:"
  - combobox:
    - textbox "Account": Ally
  - button "Yes" [ref=e1]
  - button "No"`
  expect(read(close)).toEqual([
    'Transfer its balance to: Ally',
    'The page asks: Close Account\nAre you sure you want to close Savings?',
  ])
})

it('tells what a page saves by buttons that only show once something was entered', () => {
  const page = (time: string, bar = '') => `- main:
  - list:
    - button "Film evening" [ref=e2]:
      - paragraph: Film evening
    - button "Goodnight" [looks-selected] [ref=e3]:
      - paragraph: Goodnight
  - generic [ref=e4]:
    - generic [ref=e5]:
      - textbox "Scene name" [ref=e6]: Goodnight
      - textbox "On time" [ref=e7]: ${time}
${bar}`
  const chain = new PressChain()
  const before = readingOf(page('23:00'))
  chain.press(before.elements.get('e7'), before)
  const bar = `    - generic [ref=e8]:
      - button "Save" [ref=e1]
      - button "Cancel" [ref=e9]`
  const reading = readingOf(page('22:30', bar))
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const entries = [{ label: 'On time', value: '22:30', ref: 'e7', before: '23:00' }]
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening, entries }, reading)
  expect(told.filter(({ folds }) => !folds).map(({ label, value }) => `${label}: ${value}`)).toEqual(
    expect.arrayContaining(['Open now: Goodnight', 'On time: 22:30 (instead of 23:00)']),
  )
})

it.each([
  ['in the form', '    -'],
  ['below both', '  -'],
])('names what is open of a list beside a form that says so without a heading, for “Save” %s', (_, place) => {
  const schedule = `- generic:
  - menu:
    - menuitem:
      - text: Bathroom at weekends
    - menuitem:
      - text: Bathroom on weekdays
      - generic "Edit"
  - generic:
    - text: Bathroom on weekdays
    - textbox "Priority": High
${place} button "Save" [ref=e1]`
  expect(read(schedule)).toEqual(['Open now: Bathroom on weekdays', 'Priority: High'])
})

it('tells once what was entered before a deletion and the question that its page asks', () => {
  const page = (more = '') => `- main:
  - textbox "ID" [ref=e2]: garden
  - list:
    - listitem [ref=e3]:
      - text: Back door
      - button "Delete" [ref=e4]
    - listitem [ref=e5]:
      - text: Garage
      - button "Delete" [ref=e6]
${more}`
  const chain = new PressChain()
  chain.enter([{ label: 'ID', value: 'garden', ref: 'e2' }])
  const before = readingOf(page())
  chain.press(before.elements.get('e4'), before, { isConsequential: true })
  const reading = readingOf(
    page(`- dialog "Are you sure?" [ref=e7]:
  - button "Delete with 3 more" [ref=e1]`),
  )
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const asked = { pressed, isPurchase: false, isKey: false, opening, entries: chain.entries() }
  const labels = describeStep(asked, reading).map(({ label }) => label)
  expect(labels.filter(label => label === 'Entered before')).toHaveLength(1)
  expect(labels[0]).toBe('Which one')
})

it('takes no question that is answered below a button for one about it', () => {
  const before = readingOf(`- main [ref=e2]:
  - button "Net worth" [ref=e3]`)
  const reading = readingOf(`- main [ref=e2]:
  - generic [ref=e4]:
    - text: Balance 17,470
    - button "Save report" [ref=e1]
    - strong: How is it worked out?
    - paragraph: It holds the balance of all accounts.`)
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  const pressed = reading.elements.get('e1')
  const found = pressed && chain.openingOf(pressed, reading)
  const opening = found && { ...found, isWholePage: false }
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, reading)
  expect(told.map(({ label }) => label)).not.toContain('The page asks')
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

it('tells what is open in the list beside the part of a page that a dialog was opened from', () => {
  const page = (form: string, entry = 'button') => `- main:
  - generic:
    - button "New" [ref=e3]
    - list:
      - ${entry} "Film evening":
        - paragraph: Film evening
      - ${entry} "Goodnight"${entry === 'button' ? ' [looks-selected]' : ''}:
        - paragraph: Goodnight
  - generic:
    - ${form}
    - button "Front door Remove":
      - text: Front door
      - button "Remove" [ref=e2]
    - button "Hallway lamp Remove":
      - text: Hallway lamp
      - button "Remove" [ref=e4]
    - button "Study blind Remove":
      - text: Study blind
      - textbox "Setpoint"
      - button "Remove" [ref=e5]`
  const asked = (before: string, ref: string) => {
    const chain = new PressChain()
    const reading = readingOf(before)
    chain.press(reading.elements.get(ref), reading)
    const dialog = `${before}\n- dialog [ref=e6]:\n  - paragraph: Are you sure?\n  - button "OK" [ref=e1]`
    const now = readingOf(dialog)
    const pressed = now.elements.get('e1')
    return read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
  }
  const scene = page('textbox "Scene name": Goodnight')
  expect(asked(scene, 'e2')).toEqual(
    expect.arrayContaining(['Which one: Front door', 'Opened on: Goodnight']),
  )
  expect(asked(page('text: Goodnight', 'menuitem'), 'e2')).toContain('Opened on: Goodnight')
  expect(asked(scene, 'e3').join()).not.toContain('Opened on: Goodnight')
  const test = `${scene}\n    - generic:\n      - textbox "Seconds": 5\n      - button "Test" [ref=e1]`
  expect(read(test)).toContain('Open now: Goodnight')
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

it('forgets a choice that was refused once its list shows what it did before, and what only is read out of lists', () => {
  const row = (name: string, ref: string) => `  - row:
    - cell: Fri 01
    - cell [ref=f${ref}]:
      - log [box=0,0,1,1]: 14 results available for ${name}
      - generic [ref=g${ref}]:
        - text: Unknown type
        - combobox [ref=${ref}]
    - cell "${name}"`
  const page = (options = '') =>
    readingOf(`- table:\n${row('Kiosk', 'e1')}\n${row('Bakery', 'e2')}${options}`)
  const chain = new PressChain()
  const step = {
    id: 'a',
    tool: 'browser_click',
    name: 'Card',
    announced: HARMLESS,
    action: browserDraft('input', '', []),
  }
  const open = page('\n- listbox:\n  - option "Card" [ref=e3]')
  for (const [reading, ref] of [
    [page(), 'e2'],
    [open, 'e3'],
  ] as const) {
    chain.see(reading)
    chain.press(reading.elements.get(ref), reading, { step })
  }
  expect(chain.entries()).toMatchObject([{ value: 'Card' }])
  chain.refuse(step)
  const reading = page()
  chain.see(reading)
  expect(chain.entries()).toEqual([])
  const pressed = reading.elements.get('e1')
  const told = describeStep({ pressed, isPurchase: false, isKey: false }, reading)
  expect(told.map(({ value }) => value).join()).not.toContain('results available')
})

it('tells what one of several buttons is chosen for', () => {
  const details = `- main:
  - heading "Bakery"
  - generic:
    - text: Budget month
    - group:
      - button "Previous"
      - button "Following" [ref=e1]`
  expect(read(details)).toContain('Section: Budget month')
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

it('tells fields that are called alike by the rows they stand in, or by what stands below them', () => {
  const row = (id: string, name: string, field: string) => `    - button "${id} ${name} Edit Setpoint":
      - generic "${id}"
      - generic "${name}"
      - button "Edit"
      - generic:
        - text: Setpoint
        - ${field}`
  const hour = (time: number, value: number) => `    - generic "Press shift to move several at once":
      - generic:
        - slider "slider": ${value}
        - text: ${value}°C
      - generic [cursor=pointer]:
        - generic: ${Math.floor(time)}
        - generic: ${time % 1 ? 30 : '00'}`
  const save = '\n  - button "Save" [ref=e1]'
  const rows = [
    row('0_data.hall.lamp', 'Hallway lamp', 'combobox "Setpoint": Off'),
    row('0_data.blind', 'Blind', 'textbox "Setpoint": 30'),
  ]
  expect(read(`- main:\n  - generic:\n${rows.join('\n')}${save}`)).toEqual(
    expect.arrayContaining(['Hallway lamp · Setpoint: Off', 'Blind · Setpoint: 30']),
  )
  const [lamp, blind] = rows.map(each => each.replace(': 30', ''))
  expect(read(`- main:\n  - generic:\n${lamp}\n${blind}${save}`)).toContain('Hallway lamp · Setpoint: Off')
  const hours = [hour(6, 19), hour(6.5, 24), hour(7, 24)]
  expect(read(`- main:\n  - generic:\n${hours.join('\n')}${save}`)).toEqual([
    'slider: from 6:00: 19 °C, from 6:30: 24 °C',
  ])
})

it('tells at once that a copy is made of what a form holds', () => {
  const form = (choice: string) => `- main:
  - textbox "Name" [ref=e2]: Mira
  - textbox "Town": Graz
  - combobox:
    - option "${choice}" [selected]
  - button "Go" [ref=e1]`
  const entries = [{ label: 'Name', value: 'Mira', ref: 'e2', before: 'Mia' }]
  const told = (choice: string) => read(form(choice), { entries })
  const town = 'Town: Graz'
  expect(told('Insert as new row')).toEqual(['Name: Mira', 'Chosen: Insert as new row', town])
  expect(told('Save')).toEqual(['Name: Mira (instead of Mia)', town, 'Chosen: Save'])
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

it('tells what a password is for where several fields on the page are called alike', () => {
  const row = (name: string, ref: number) =>
    `- generic:\n  - checkbox "${name}"\n  - text: ${name}\n  - textbox "Password" [ref=e${ref}]`
  const nameIn = (outline: string) => {
    const reading = readingOf(outline)
    const field = reading.elements.get('e2')
    return field && nameAmongAlike(field, reading)
  }
  expect(nameIn([row('Boathouse', 2), row('Tess', 3)].join('\n'))).toBe('Boathouse')
  expect(nameIn(row('Boathouse', 2))).toBe('')
})

it('tells whose field it is where the forms of several are filled in at once', () => {
  const row = (...cells: readonly string[]) =>
    `      - row:${cells.map(cell => `\n        - ${cell}`).join('')}`
  const head = row('columnheader "Column"', 'columnheader "Type"', 'columnheader "Value"')
  const form = (...fields: readonly (readonly [name: string, value: string])[]) => {
    const rows = fields.map(([name, value]) =>
      row(`cell "${name}"`, 'cell "text"', `cell:\n          - textbox: ${value}`),
    )
    return ['    - table:', head, ...rows].join('\n')
  }
  const forms = [
    form(['id', '5'], ['name', 'Ramipril'], ['size', '5 mg'], ['stock', '70']),
    form(['id', '7'], ['name', 'Cetirizine'], ['size', '10 mg'], ['stock', '88']),
  ]
  const told = (...shown: readonly string[]) =>
    read(`- main:\n  - generic:\n${shown.join('\n')}\n  - button "Go" [ref=e1]`)
  expect(told(...forms)).toEqual(
    expect.arrayContaining([
      '5 · Ramipril · 5 mg · id: 5',
      '5 · Ramipril · 5 mg · stock: 70',
      '7 · Cetirizine · 10 mg · stock: 88',
    ]),
  )
  const empty = form(['id', ''], ['name', ''], ['size', ''], ['stock', ''])
  expect(told(...forms.slice(0, 1), empty)).toEqual(expect.arrayContaining(['id: 5', 'stock: 70']))
})

it('tells which days are chosen since, and the rest of a schedule only aside', () => {
  const page = (days: string) => `- main:
  - textbox "Profile": Bathroom
  - generic:
    - button "Mo" [ref=e2]${days === 'Mo' ? ' [pressed]' : ''}
    - button "Tu" [ref=e3]${days === 'Tu' ? ' [pressed]' : ''}
    - button "We" [ref=e4] [pressed]
  - button "Save" [ref=e1]`
  const details = (unsent: NonNullable<AskedStep['unsent']>) => read(page('Mo'), { unsent })
  expect(details([])).toEqual(['Profile: Bathroom', 'Chosen: Mo, We'])
  expect(details([readingOf(page('Tu'))])).toEqual([
    'Chosen: Mo',
    'No longer chosen: Tu',
    'Still chosen: We',
    'Profile: Bathroom',
  ])
})

it('tells a choice that only its looks show, also if it is called like a command', () => {
  const page = `- main:
  - textbox "Payee": Bakery
  - generic:
    - button "Default" [ref=e2]
    - button "Post" [ref=e3]
  - button "Save" [ref=e1]`
  const unsent = [readingOf(page, { ...NO_FACTS, chosen: ['Default'] })]
  const now = readingOf(page, { ...NO_FACTS, chosen: ['Post'] })
  const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent }
  expect(describeStep(asked, now)).toEqual(
    expect.arrayContaining([
      { label: 'Chosen', value: 'Post' },
      { label: 'No longer chosen', value: 'Default' },
    ]),
  )
})

it('shows a sum that stood there already where it is to be paid', () => {
  const page = `- dialog:
  - textbox "Transfer this amount": "1,588.60"
  - combobox "To":
    - option "Water" [selected]
  - button "Transfer" [ref=e1]`
  const reading = readingOf(page)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: true, isKey: false }
  expect(describeStep(asked, reading)).toContainEqual({ label: 'Transfer this amount', value: '1,588.60' })
})

it('calls a switch by what stands before it in its row, and not by what that is set to', () => {
  const row = (name: string, state: string) => `    - button "${name} Delete ${state}":
      - generic:
        - button "Edit"
        - generic "0_data.${name.length}"
        - generic "${name}"
        - generic:
          - button "Delete"
          - switch [checked]
          - generic: ${state}`
  const scene = `- main:
  - textbox "Scene name": Goodnight
  - button "Test" [ref=e1]
  - generic:
${[row('Hallway lamp', 'on'), row('Study blind', '30'), row('Front door', 'locked')].join('\n')}`
  expect(read(scene)).toContain('Still ticked: Hallway lamp, Study blind, Front door')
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

it('takes a box among the fields of a dialog for a setting, and its row for no selected one', () => {
  const row = (name: string, field: string) => `    - listitem:\n      - text: ${name}\n      - ${field}`
  const dialog = `- dialog "Hall light":
  - list:
${row('Name', 'textbox "Name": Moon lamp')}
${row('Kind', 'textbox "Kind": Lamp')}
${row('Hide it', 'checkbox "Hide it" [checked]')}
${row('On the dashboard', 'checkbox "On the dashboard"')}
${row('Locked', 'checkbox "Locked"')}
  - button "Close" [ref=e1]`
  expect(read(dialog).join()).not.toContain('Selected')
})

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

it('calls a thing by its name, and not only by its code, where the column of names has no room', () => {
  const row = (code: string, name: string, ref: string) => `  - generic [ref=${ref}0]:
    - generic [box=8,8,90,30]: ${code}
    - generic [box=98,8,0,30]: ${name}
    - button "Switch" [ref=${ref}]`
  const rows = [row('oven', 'Old stove', 'e1'), row('pump', 'Well', 'e2'), row('lamp', 'Porch', 'e3')]
  expect(read(`- main:\n${rows.join('\n')}`)).toEqual(['Which one: oven · Old stove'])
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

it('calls a field that its page lays over a cell by the column of that cell', () => {
  const page = `- main [ref=e2]:
  - table [ref=e3]:
    - row [ref=e4]:
      - columnheader "guest" [ref=e5]
      - columnheader "sum" [ref=e6]
    - row [ref=e7]:
      - cell "Clara Lind" [ref=e8]
      - cell "24.00" [ref=e9]`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e9'), before)
  const tell = (sum: string, entries: AskedStep['entries'] = []) => {
    const reading = readingOf(`${page}\n  - generic [ref=e10]:\n    - textbox [active] [ref=e1]: "${sum}"`)
    const pressed = reading.elements.get('e1')
    const opening = pressed && chain.openingOf(pressed, reading)
    return describeStep({ pressed, isPurchase: false, isKey: entries.length > 0, opening, entries }, reading)
  }
  expect(tell('24.00')).toContainEqual({ label: 'Place', value: 'sum' })
  const changed = tell('30.00', [{ label: 'sum', value: '30.00', ref: 'e1', before: '24.00' }])
  expect(changed).toContainEqual({ label: 'sum', value: '30.00 (instead of 24.00)' })
  expect(changed.map(({ label }) => label)).not.toContain('Place')
})

it.each([
  // Of a single one that shows, the others may be there, too, outside of what shows.
  ['alone', ['February'], 100, 0],
  ['beside another', ['January', 'February'], 100, 1],
  ['below months that can be moved', ['February', 'March'], -100, 0],
])(
  'names the month and the column of a cell in a table that only looks like one: %s',
  (_, months, start, last) => {
    const at = (x: number, y: number, width = 50, height = 20) => `[box=${x},${y},${width},${height}]`
    const sums = (row: number, column: number) => {
      const x = 100 + column * 200
      const y = 100 + row * 30
      const isOpen = row === 2 && column === last
      return `      - generic ${at(x, y, 190)}:
        - ${isOpen ? 'textbox [ref=e1]' : 'gridcell'} ${at(x, y)}: "75.00"
        - button "-4.${row}${column}" ${at(x + 60, y)}
        - button "9.${row}${column}" ${at(x + 120, y)}`
    }
    const heads = (column: number) =>
      ['Budgeted', 'Spent', 'Balance'].map((head, index) => {
        const x = 100 + column * 200 + index * 60
        return `      - generic ${at(x, 70)}:\n        - generic ${at(x, 70)}: ${head}\n        - generic ${at(x, 80)}: "3.00"`
      })
    const monthAt = (month: string, x: number) => `    - generic ${at(x, 0, 170, 60)}:
      - text: ${month}
      - button "View notes"
      - button "Menu" [ref=e${1000 + x}]`
    const budget = `- main:
  - generic ${at(start, 0, 400, 60)}:
${monthAt('December', -100)}
${months.map((month, column) => monthAt(month, 100 + column * 200)).join('\n')}
  - generic ${at(0, 70, 500)}:
    - generic ${at(0, 70)}: Category
    - generic ${at(100, 70, 400)}:
${months.flatMap((_, column) => heads(column)).join('\n')}
  - generic ${at(0, 100, 500, 120)}:
${['Food', 'Rent', 'Gift', 'Water']
  .map(
    (name, row) =>
      `    - generic ${at(0, 100 + row * 30, 500)}:\n      - text: ${name}\n${months.map((_, column) => sums(row, column)).join('\n')}`,
  )
  .join('\n')}`
    const withoutCents = budget.replace(/\.\d\d/g, '')
    for (const [text, sum] of [
      [budget, '75.00'],
      [withoutCents, '75'],
    ] as const) {
      const written = [`Instead of: ${sum}`, 'Which one: Gift', 'Place: February · Budgeted']
      expect(read(text)).toEqual(written)
      // A sum that was pressed to write there is no part of what its row is called.
      const cells = readingOf(text.replace('textbox [ref=e1]', 'gridcell [ref=e4]'))
      const chain = new PressChain()
      chain.press(cells.elements.get('e4'), cells)
      const lastPressed: PressChain['lastPressed'] = isMeant => chain.lastPressed(isMeant)
      const reading = readingOf(text)
      const pressed = reading.elements.get('e1')
      const told = describeStep({ pressed, isPurchase: false, isKey: false, lastPressed }, reading)
      expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual(written)
    }

    const sum = `"9.2${last}"`
    const closed = budget.replace('textbox [ref=e1]', 'gridcell').replace(sum, `${sum} [ref=e2]`)
    const before = readingOf(closed)
    const tellsOf = (opener: string, command: string) => {
      const chain = new PressChain()
      chain.press(before.elements.get(opener), before)
      const menu = readingOf(`${closed}\n- generic [ref=e3]:\n  - button "${command}" [ref=e1]`)
      const pressed = menu.elements.get('e1')
      const opening = pressed && chain.openingOf(pressed, menu)
      return describeStep({ pressed, isPurchase: false, isKey: false, opening }, menu)
    }
    const told = tellsOf('e2', 'Cover overspending')
    expect(told).toContainEqual({ label: 'Place', value: `February · Balance · 9.2${last}` })
    // What it takes the place of stands below the month whose menu it is in.
    expect(tellsOf(`e${1100 + last * 200}`, 'Set budgets to zero')).toEqual([
      { label: 'Which one', value: 'February' },
      { label: 'Budgeted so far', value: 'Food 75.00 · Rent 75.00 · Gift 75.00 · Water 75.00' },
    ])
  },
)

it('tells the time that a page shows things of where that is saved', () => {
  const page = `- main:
  - generic:
    - generic:
      - button "Live"
      - generic:
        - button "February, 2026"
        - generic: to
        - button "January, 2027"
    - generic:
      - button "1 year"
      - button "All time"
    - button "Save widget" [ref=e1]
  - text: Net worth shows the balance of all accounts.`
  expect(read(page)).toContain('Chosen: February, 2026 to January, 2027')
})

it('tells what was changed on a page whose “Save” first asks for a name', () => {
  const page = `- main:
  - checkbox "Food" [was-checked] [ref=e2]
  - button "Save new report" [ref=e3]`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  const now = readingOf(
    `${page}\n- dialog [ref=e4]:\n  - textbox "Report name" [ref=e5]: Animals\n  - button "Add" [ref=e1]`,
  )
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(told).toContainEqual({ label: 'No longer ticked', value: 'Food' })
})

it('calls a field by its column, and not by the title of the page that happens to be as wide as two', () => {
  const at = (x: number, y: number, width: number) => `[box=${x},${y},${width},20]`
  const heads = ['Date', 'Payee', 'Notes', 'Sum'].map(
    (head, index) => `    - generic ${at(index * 100, 150, 100)}: ${head}`,
  )
  const page = (y: number) => `- main:
  - generic ${at(0, y, 200)}: Household
  - generic ${at(0, 150, 400)}:
${heads.join('\n')}
  - generic ${at(0, 180, 400)}:
    - textbox [ref=e1] ${at(0, 180, 100)}: 2 May
    - generic ${at(100, 180, 100)}: Florist`
  expect(read(page(30))).toContain('Place: Date')
  expect(read(page(125))).toContain('Place: Household · Date')
})

it('calls a field below a table by none of its columns, and a long text not by the field before it', () => {
  const at = (x: number, y: number, width: number, height = 30) => `[box=${x},${y},${width},${height}]`
  const heads = ['Author', 'Subject', 'Date', 'Size'].map(
    (head, index) => `    - generic ${at(index * 100, 0, 100)}: ${head}`,
  )
  const page = `- main ${at(0, 0, 400, 400)}:
  - generic ${at(0, 0, 400)}:
${heads.join('\n')}
  - heading "Several at once" ${at(0, 60, 400)}
  - generic ${at(0, 100, 400)}:
    - button "Reject" [ref=e1] ${at(0, 100, 90)}
    - combobox ${at(10, 100, 80)}: No notice
  - generic:
    - textbox "Subject" ${at(0, 200, 200, 20)}: Concert
    - textbox ${at(0, 230, 200, 90)}: Doors open at six`
  const told = read(page)
  expect(told.join()).not.toContain('Author')
  expect(told).not.toContain('Subject: Doors open at six')
})

it('tells a choice by its name, and not by the list that explains it', () => {
  const kind = (name: string, state: string, ...rules: readonly string[]) => `    - listitem:
      - radio "${name}"${state}
      - generic: ${name}
      - list:
${rules.map(rule => `        - listitem: ${rule}`).join('\n')}`
  const form = `- main:
  - textbox "Name": chess
  - text: "Kind:"
  - list:
${kind('Private group', ' [checked]', 'only members can write', 'private archives')}
${kind('Forum', '', 'everybody can write', 'public archives')}
  - button "Create" [ref=e1]`
  const told = read(form).join('\n')
  expect(told).toContain('Private group')
  expect(told).not.toContain('Selected: only members')
})

it('calls a field by the heading above it, also where that leads to explanations', () => {
  const form = `- generic:
  - generic:
    - heading [level=4]:
      - text: Visibility
      - link "source" [url=/source]
      - link "Help" [url=/help]
    - generic:
      - combobox: secret
  - button "Save" [ref=e1]`
  expect(read(form)).toContain('Visibility: secret')
})

it('calls a field by all that is said before it, also by what stands out there', () => {
  const transfer = `- dialog "Close":
  - generic:
    - text: The balance of
    - strong: "154.02"
    - text: goes to
  - textbox: Savings
  - button "OK" [ref=e1]`
  expect(read(transfer)).toContain('The balance of 154.02 goes to: Savings')
})

it('tells what a key takes from an open list, and in whose place', () => {
  const row = `- dialog "Booking":
  - combobox "Category" [expanded]:
    - textbox [ref=e1]: Medi
  - button "Save"
- listbox:
  - option "Food 20.00"
  - option "Medical -8.21" [selected] [ref=e3]:
    - text: Medical
    - text: "-8.21"`
  const entries = [{ label: 'Category', value: 'Medi', before: 'Food', ref: 'e1' }]
  expect(read(row, { entries, isKey: true })).toContain('Category: Medical (instead of Food)')
})

it('tells in which group a slider or a switch without a name stands, where another has the same', () => {
  const group = (name: string, ref: string, more = '') => `  - generic:
    - text: ${name}
    - generic:
      - generic:
        - text: Blinds
        - slider${ref === 'slider' ? ' [ref=e1]' : ''}${more}
      - generic:
        - text: Ceiling light
        - generic:
          - checkbox${ref === 'checkbox' ? ' [ref=e1]' : ''}`
  const place = (ref: string) =>
    read(`- main:
${group('Living room', '')}
${group('Bedroom', ref, '\n        - spinbutton "Exactly": "5"')}`).find(line => line.startsWith('Place: '))
  expect(['slider', 'checkbox'].map(place)).toEqual([
    'Place: Bedroom · Blinds',
    'Place: Bedroom · Ceiling light',
  ])
})

it('tells a new value in the unit that only what was pressed to write it shows', () => {
  const page = `- main [ref=e2]:
  - generic [ref=e3]:
    - text: Porch blind
    - gridcell [ref=e4]:
      - generic [ref=e5]:
        - text: "67"
        - text: "%"
`
  const before = readingOf(page)
  const chain = new PressChain()
  chain.press(before.elements.get('e4'), before)
  const reading = readingOf(`${page}- dialog "Write value" [ref=e90]:
  - spinbutton "Value" [ref=e91]: 40
  - button "Set value" [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, reading)
  const entries = [{ ref: 'e91', label: 'Value', value: '40', before: '67' }]
  const card = describeStep({ pressed, isPurchase: false, isKey: false, opening, entries }, reading)
  expect(card.map(({ value }) => value)).toContain('40 % (instead of 67)')
})

it('calls a dialog that has tabs in place of a title by what stands in its first field', () => {
  const group = `- main:
  - heading "Groups"
- dialog "Main Permissions":
  - heading:
    - tablist:
      - tab "Main" [selected]
      - tab "Permissions"
  - textbox "Name": Lodgers
  - textbox "Description" [ref=e2]: May open the front door
  - button "Save" [ref=e1]`
  const entries = [{ ref: 'e2', label: 'Description', value: 'May open the front door', before: 'Guests' }]
  expect(read(group, { entries })).toEqual([
    'Name: Lodgers',
    'Description: May open the front door (instead of Guests)',
  ])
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

it('leaves lists that stand as they were beside a ticked box to the folded lines', () => {
  const form = (box: string) => `- form:
  - heading "People of Roof"
  - combobox "Find people by": Name
  - checkbox "Take out Tom Reed"${box} [ref=e2]
  - button "Save" [ref=e1]`
  const chain = new PressChain()
  chain.see(readingOf(form('')))
  const reading = readingOf(form(' [checked]'), NO_FACTS, chain.boxesOn(''))
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  const shown = told.filter(({ folds }) => !folds).map(({ label, value }) => `${label}: ${value}`)
  expect(shown).toEqual(['Page: People of Roof', 'Ticked: Take out Tom Reed'])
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

it('takes nobody for a recipient whom an open list only suggests', () => {
  const mail = `- main:
  - generic:
    - combobox "To": ben@example.org,
    - list:
      - listitem: ben@example.org
      - combobox [expanded]:
        - listbox:
          - list:
            - option "Benita <benita@example.org>" [selected]
  - combobox "From" [expanded]:
    - text: Anna
    - listbox:
      - option "Office" [selected]
  - textbox "Subject": Saturday
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual(['To: ben@example.org', 'From: Anna', 'Subject: Saturday'])
})

it('tells at once to whom an answer goes, though its form came filled in', () => {
  const answer = `- main:
  - combobox "From": Anna <anna@example.org>
  - combobox "To": Ben Okafor <ben@example.org>
  - textbox "Subject": "Re: Keys"
  - textbox [ref=e2]: Yes, I bring them on Friday.
  - button "Send" [ref=e1]`
  const page = readingOf(answer)
  const entries = [{ label: '', value: 'Yes, I bring them on Friday.', ref: 'e2' }]
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
  const told = describeStep(asked, page).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value)).toContain('Ben Okafor <ben@example.org>')
})

it.each([
  ['/rights', 'Ben', 'Ben » User rights'],
  ['/rights/Ben', '', 'Ben » User rights'],
  ['/rights', '', 'User rights'],
  ['/rights', 'Dora', 'User rights'],
])('names whose rights a page at %s changes after a search for “%s”', (path, sought, name) => {
  const page = readingOf(`- main:
  - heading "User rights" [level=1]
  - textbox "Enter a name" [form=0]: ${sought}
  - text: Changing the groups of
  - link "Ben" [url=/people/7]
  - checkbox "administrator" [checked] [form=1]
  - button "Save" [form=1] [ref=e1]`)
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false }
  const card = describeStep(asked, { ...page, address: `https://wiki.example${path}` })
  expect(card.find(({ label }) => label === 'Page')?.value).toBe(name)
})

it.each(['/block/Ben_Hill', '/index.php?title=Special:Block/Ben_Hill'])(
  'shows at once whom a form at %s is for',
  path => {
    const page = readingOf(`- main:
  - heading "Block user" [level=1]
  - textbox "User name" [ref=e2]: Ben Hill
  - textbox "Reason" [ref=e3]: Spam
  - button "Block this user" [ref=e1]`)
    const entries = [{ label: 'Reason', value: 'Spam', ref: 'e3' }]
    const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
    const card = describeStep(asked, { ...page, address: `https://wiki.example${path}` })
    const told = card.filter(({ folds }) => !folds).map(({ value }) => value)
    expect(told).toContain('Ben Hill')
  },
)

it('tells no hint that stood in a list as what a choice took the place of', () => {
  const dialog = (reason: string, list = '') =>
    readingOf(`- dialog "Refund":
  - combobox "Reason" [ref=e2]: ${reason}
  - button "Refund" [ref=e1]${list}`)
  const told = (before: string) => {
    const options = '\n  - listbox:\n    - option "Asked for" [ref=e5]\n    - option "Sold out" [ref=e6]'
    const now = dialog('Asked for')
    const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false }
    const card = describeStep({ ...asked, unsent: [dialog(before), dialog(before, options)] }, now)
    return card.find(({ label }) => label === 'Reason')?.value
  }
  expect(told('Reason is required')).toBe('Asked for')
  expect(told('Sold out')).toBe('Asked for (instead of Sold out)')
})

it('folds a refused note that its page has taken out of the field when another button is pressed', () => {
  const page = readingOf(`- generic:
  - textbox "Note" [ref=e2]
  - button "Add note" [ref=e3]
- generic:
  - text: Card, 75.80 €
  - button "Take payment" [ref=e1]`)
  const note = {
    label: 'Note',
    value: 'Call on Friday',
    ref: 'e2',
    answer: 'no',
    refusedAt: 'POST /',
  } as const
  const toldBy = (ref: string) => {
    const asked = { pressed: page.elements.get(ref), isPurchase: ref === 'e1', isKey: false, entries: [note] }
    return describeStep(asked, page).find(({ value }) => value.includes(note.value))
  }
  expect([toldBy('e1')?.folds, toldBy('e3')?.folds]).toEqual([true, undefined])
})

it('tells the columns of a table apart that are called alike by what stands above them', () => {
  const relation = `- main:
  - heading "Relations"
  - table:
    - row:
      - columnheader "Name"
      - columnheader "Column"
      - columnheader "Note"
      - columnheader "Refers to"
    - row:
      - columnheader ""
      - columnheader ""
      - columnheader ""
      - columnheader "Column"
      - columnheader "Table"
    - row:
      - cell:
        - textbox "Name" [ref=e2]: by_singer
      - cell:
        - combobox "Column" [ref=e3]: singer
      - cell ""
      - cell:
        - combobox "Column" [ref=e5]: id
      - cell:
        - combobox "Table" [ref=e4]: singers
  - button "Save" [ref=e1]`
  const told = read(relation).filter(line => line.includes('Column'))
  expect(told).toEqual(['Column: singer', 'Refers to · Column: id'])
})

it('tells nothing of the forms beside a link that stands in none of them', () => {
  const operations = `- main:
  - heading "Operations"
  - group:
    - textbox "Move table to" [ref=e2]: visits
    - button "Go" [ref=e4]
  - group:
    - textbox "Rename table to" [ref=e3]: visits
    - button "Go" [ref=e5]
  - group:
    - heading "Maintenance"
    - link "Check table" [ref=e6]:
      - /url: /check
    - link "Optimize table" [ref=e1]:
      - /url: /optimize`
  expect(read(operations).filter(line => line.includes('visits'))).toEqual([])
})

it('tells neither what others wrote in a chat nor which folders are beside it', () => {
  const chat = `- main:
  - tree "Rooms":
    - treeitem "Boats"
  - heading "Village"
  - log:
    - text: Everybody gets this for free
  - text: Two people are here
  - button "Leave" [ref=e1]`
  expect(read(chat)).toEqual(['Page: Village', 'The page says: Two people are here'])
})

it('calls the fields of a form by the heads of their rows, and tells none of the buttons beside its own', () => {
  const edit = `- main:
  - heading "Edit members"
  - table:
    - row:
      - rowheader "name"
      - cell:
        - combobox:
          - option "md5"
      - cell:
        - textbox: Tom Reed
    - row:
      - columnheader "voice"
      - cell
      - cell:
        - radio "alto"
        - radio "tenor" [checked]
  - button "Save" [ref=e1]
  - button "Analyze"
  - button "Tables and more"`
  expect(read(edit)).toEqual(['Page: Edit members', 'name: Tom Reed', 'Still ticked: voice: tenor'])
})

it('tells boxes that are called alike by the heading or the caption above them', () => {
  const right = (name: string, ref: string, flags = '') => `    - checkbox "${name}" [ref=${ref}]${flags}
    - text: ${name}`
  const rights = `- dialog "Household":
  - generic:
    - heading "Lists"
${right('read', 'e2', ' [checked]')}
${right('delete', 'e3')}
  - generic:
    - heading "People"
${right('read', 'e4')}
${right('delete', 'e5', ' [checked]')}
  - generic:
    - text: Files
    - table:
      - rowgroup:
        - row:
          - columnheader "Owner" [box=0,0,100,20]
          - columnheader "Guests" [box=100,0,100,20]
        - row:
${[0, 1, 2, 3].map(index => `          - cell "${index % 2 ? 'write' : 'read'}" [box=${index * 50},20,50,20]`).join('\n')}
      - rowgroup:
        - row:
${[0, 1, 2, 3].map(index => `          - cell [box=${index * 50},40,50,20]:\n            - checkbox [ref=e1${index}]${index === 3 ? ' [checked]' : ''}`).join('\n')}
  - button "Save" [ref=e1]`
  expect(read(rights)).toContain('Still ticked: Lists · read, People · delete, Guests: write')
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

it('tells of a long table of fields what is new, with the row in which it stands', () => {
  const columns = ['id', 'name', 'email', 'voice', 'joined', 'fee', 'paid', 'notes', 'seat']
  const rows = columns.map((column, index) => {
    const box = `${index === 2 ? ' [checked]' : ''} [form=0]`
    return `    - row:
      - rowheader:
        - textbox "Column" [form=0] [ref=e${index + 30}]: ${column}
      - cell:
        - textbox "Length" [form=0] [ref=e${index + 10}]: "${index + 80}"
      - cell:
        - checkbox "Empty"${box}`
  })
  const table = `- main:
  - heading "Members"
  - table:
${rows.join('\n')}
  - button "Save" [form=0] [ref=e1]`
  const entries = [{ label: 'Length', value: '85', ref: 'e15' }]
  const told = (more: Partial<AskedStep>) => read(table, more).slice(0, 3)
  expect(told({ entries })).toEqual(['Page: Members', 'fee: Length: 85', 'Still ticked: email: Empty'])
  const renamed = [{ label: 'Column', value: 'fee', ref: 'e35', before: 'price' }]
  expect(told({ entries: renamed })[1]).toBe('price: Column: fee')
  const field = { ...readingOf('- textbox [form=0] [ref=e9]').elements.get('e9') } as SnapshotElement
  const taken = [{ told: 'hat size', field, by: 'e8', list: 'e7' }]
  expect(told({ taken })).toEqual(['Page: Members', 'Taken out: hat size', 'Still ticked: email: Empty'])
})

it('names the account and the columns of a new payment where only links and places tell them', () => {
  const heads = ['Date', 'Payee', 'Notes', 'Payment', 'Deposit'].map(
    (head, index) => `      - button "${head}" [box=${240 + 200 * index},153,60,26]`,
  )
  const reading = readingOf(
    `- generic:
  - link "Savings 1,613.72":
    - /url: /accounts/7
    - generic:
      - generic: Savings
      - generic: 1,613.72
  - generic [box=240,150,1000,102]:
    - generic [box=240,150,1000,32]:
${heads.join('\n')}
    - generic [box=240,182,1000,70]:
      - generic [box=240,182,1000,32]:
        - generic [box=240,182,200,32]: 01/01/2027
        - generic [box=440,182,200,32]: Kroger
        - generic [box=640,182,200,32]: Categorize
        - textbox [ref=e2] [box=840,182,200,32]: "23.40"
      - generic [box=240,219,1000,26]:
        - button "Add" [ref=e1]`,
    { ...NO_FACTS, address: 'https://money.example/accounts/7' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told.slice(0, 2).map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Page: Savings',
    'Payment: 23.40',
  ])
})

it('names by its tab a page that has no heading but the name of its site', () => {
  const reading = readingOf(
    `- banner:
  - heading "Garden club" [level=1]
- main:
  - textbox "Text": Ben waters.
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, title: '✎ rota [Garden club]' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'rota [Garden club]' })
})

it('names the page where a menu alone has the button, and nothing else that the menu offers', () => {
  const links = ['Reply', 'Comment', 'Forward'].map(
    name => `      - listitem:\n        - link "${name}":\n          - /url: /${name}`,
  )
  const ticket = `- generic:
  - 'heading "#5: Key is lost" [level=1]'
  - list:
    - listitem:
      - link "History":
        - /url: /history
    - listitem:
      - link "Actions":
        - /url: "#"
      - list:
${links.join('\n').replace(/^/gm, '  ')}
        - listitem:
          - link "Resolve" [ref=e1]:
            - /url: /update?status=resolved`
  expect(read(ticket)).toEqual(['Page: #5: Key is lost'])
})

it('tells first what was entered, with what its numbers mean, and no tool of an editor', () => {
  const tools = Array.from(
    { length: 40 },
    (_, index) =>
      `      - button "Apply format ${index} to selection - [ctrl-${index}]" [box=${index * 24},9,24,24]`,
  )
  const reading = readingOf(`- main:
  - heading "New promotion" [level=1]
  - generic:
    - generic:
${tools.join('\n')}
    - textbox "Text" [form=0]: For our friends
    - textbox "Code" [form=0] [ref=e2]: SPRING
    - combobox "Type" [form=0]:
      - option "Percentage" [selected]
      - option "Fixed amount"
    - generic:
      - spinbutton "Discount" [form=0] [ref=e3]: "10"
      - text: "%"
    - generic:
      - text: Most customers read no more than this
      - textbox "Summary" [form=0]
    - text: No more than one for each customer
    - button "Add a condition"
  - button "Create" [form=0] [ref=e1]`)
  const pressed = reading.elements.get('e1')
  const entries = [
    { label: 'Kind', value: 'For members', ref: 'e9', isChoice: true, isPassed: true },
    { label: 'Code', value: 'SPRING', ref: 'e2' },
    { label: 'Discount', value: '10', ref: 'e3' },
  ] as const
  const told = describeStep({ pressed, isPurchase: false, isKey: false, entries }, reading)
  expect(told.map(({ label, value, folds }) => `${label}: ${value}${folds ? ' …' : ''}`)).toEqual([
    'Page: New promotion',
    'Entered before: Kind: For members',
    'Code: SPRING',
    'Type: Percentage',
    'Discount: 10 %',
    'Text: For our friends …',
    'The page says: No more than one for each customer …',
  ])
})

it('tells of a changed interval not what is chosen beside it for something else', () => {
  const form = (label: string) => `- dialog:
  - heading "Edit folder"
  - spinbutton "${label}" [ref=e2]: "7200"
  - combobox "Folder type" [ref=e3]:
    - option "Send only" [selected]
    - option "Receive only"
  - button "Save" [ref=e1]`
  const entered = (label: string, before = '') => {
    const reading = readingOf(form(label))
    const entries = [{ label, value: '7200', ref: 'e2', before }]
    const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
    return describeStep(asked, reading).flatMap(({ label, folds }) => (folds ? [] : label))
  }
  expect(entered('Interval (s)')).not.toContain('Folder type')
  expect(entered('Interval')).toContain('Folder type')
  expect(entered('Interval', '3600')).not.toContain('Folder type')
})

it('leaves out how to fill in fields where each noun begins with a capital letter, and keeps a name', () => {
  const reading = readingOf(`- main:
  - generic:
    - textbox "Name" [form=0] [ref=e2]: Musik
    - paragraph: Dieser Name wird dann auf der Website angezeigt.
  - generic:
    - textbox "Titelform" [form=0]
    - paragraph: Sie besteht normalerweise nur aus Kleinbuchstaben, Zahlen und Bindestrichen.
  - generic:
    - textbox "Beschreibung" [form=0]
    - paragraph: Diese Kategorie hat zuletzt Clara Lind geändert.
  - button "Erstellen" [form=0] [ref=e1]`)
  const entries = [{ label: 'Name', value: 'Musik', ref: 'e2' }]
  const told = describeStep(
    { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries },
    reading,
  )
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Name: Musik',
    'The page says: Diese Kategorie hat zuletzt Clara Lind geändert.',
  ])
})

it('tells in a dialog with several fields what was entered, and no question that only explains one', () => {
  const dialog = `- dialog:
  - heading "Percentage off an order" [level=1]
  - textbox "Code" [ref=e2]: SUMMER
  - heading "Who can use this code?"
  - generic:
    - paragraph: "%"
    - spinbutton "Value" [ref=e3]: "10"
  - button "Save" [ref=e1]`
  expect(read(dialog)).toEqual(['Page: Percentage off an order', 'Code: SUMMER', 'Value: 10 %'])
})

it('tells what changed in a long text, but not that a site wrote an address another way', () => {
  const reading = readingOf(`- main:
  - textbox "To" [ref=e2]: "dora@home.example,"
  - textbox "Text" [ref=e3]: "Leeks\\nWater daily"
  - button "Send" [ref=e1]`)
  const firstTexts = new Map([
    ['e2', 'dora@home.example'],
    ['e3', 'Leeks\nWater weekly'],
  ])
  const pressed = reading.elements.get('e1')
  const told = describeStep({ pressed, isPurchase: false, isKey: false }, { ...reading, firstTexts })
  expect(told.map(({ label }) => label)).toEqual(['To', 'Changed lines', 'Text'])
  const bringer = readingOf('- button "Recover draft" [ref=e9]').elements.get('e9')
  const drafted = describeStep(
    { pressed, isPurchase: false, isKey: false, bringer },
    { ...reading, firstTexts },
  )
  expect(drafted[0]).toEqual({ label: 'Saves, too', value: 'all else that “Recover draft” brought' })
})

it('lists what a draft changes, as the page showed it that brought the draft', () => {
  const before = readingOf(`- main:
  - table:
    - row:
      - cell "-"
      - cell "3 Ben"
      - cell "+"
      - cell "3 Ines"
  - button "Recover draft" [ref=e9]`)
  const text = ['1 Ben', '2 Clara', '3 Ines'].join('\\n')
  const outline = `- main:\n  - textbox "Text" [ref=e2]: "${text}"\n  - button "Save" [ref=e1]`
  expect(read(outline, { bringer: before.elements.get('e9') })).toContain('Changed lines: − 3 Ben\n+ 3 Ines')
  expect(
    read(outline.replace('3 Ines', '3 Olga'), { bringer: before.elements.get('e9') }).join(),
  ).not.toContain('−')
})

it('begins with the tab where only the site has a heading, and takes no text to write in for a path', () => {
  const reading = readingOf(
    `- banner:
  - heading "Garden club" [level=1]
- main:
  - generic:
    - textbox [ref=e2]: "rota » week 5 » Anna"
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, title: '✎ rota [Garden club]', address: 'https://wiki.example/?id=rota' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'rota [Garden club]' })
})

it('tells what stands in a field, which a key sends and a new text replaces', () => {
  const chat = `- generic:
  - textbox "Message" [ref=e1]: On my way`
  expect(read(chat, { isKey: true })).toEqual(['Message: On my way'])
  expect(read(chat)).toEqual(['Instead of: On my way'])
})

it('tells what an order costs, and not what else there is to choose', () => {
  const shop = `- main:
  - group:
    - generic [cursor=pointer]:
      - radio "Express"
      - text: €12.00
    - button "Order and pay" [ref=e1]
  - list:
    - listitem:
      - img "Vase"
      - link "Vase, green"
      - generic: €25.00
    - paragraph: "Delivery: €3.50"
    - listitem:
      - text: Total
      - generic: (includes €4.00 tax)
      - strong: 28,50 €`
  expect(read(shop, { isPurchase: true })).toEqual([
    'The page says: Vase, green · €25.00\nDelivery: €3.50\nTotal · (includes €4.00 tax) · 28,50 €',
  ])
})

test.each([
  ['text: "Total: Rs. 18.50"', 'Total: Rs. 18.50'],
  ['text: お支払い金額：1850円', 'お支払い金額：1850円'],
  ['text: You will be charged 18.50 today.', 'You will be charged 18.50 today.'],
  ['text: "Total: 3 mugs, blue"\n  - strong: "18.50"', 'Total: 3 mugs, blue · 18.50'],
])('tells the price as the page says it: %s', (said, price) => {
  const shop = `- main:
  - ${said}
  - paragraph:
    - button "Buy now" [ref=e1]`
  expect(read(shop, { isPurchase: true })).toEqual([`The page says: ${price}`])
})

it('leaves out the middle of a long text, and no price', () => {
  const shop = `- main:
  - paragraph: ${'All about vases. '.repeat(2_000)}
${'  - paragraph: They are blue.\n'.repeat(200)}
  - text: Price
  - strong: 25.00 €
  - button "Buy now" [ref=e1]`
  const [said = '', ...more] = read(shop, { isPurchase: true })
  expect(more).toEqual([])
  expect(said).toMatch(
    /^The page says: All about vases\..* … .*vases\.\nThey are blue\.\n(?:They are blue\.\n)*…\n(?:They are blue\.\n)*Price · 25\.00 €$/,
  )
  expect(said.length).toBeLessThan(2_000)
})

it('tells a total that stands away from the button', () => {
  const shop = `- main:
  - form:
    - text: "Delivery: €3.50"
    - paragraph: "Red mug: 25.00"
    - button "Buy now" [ref=e1]
  - complementary:
    - text: "To pay:"
    - generic: €28.50
    - generic [aria-hidden]: € 28 50`
  expect(read(shop, { isPurchase: true })).toEqual([
    'The page’s total: To pay: €28.50',
    'The page says: Delivery: €3.50\nRed mug: 25.00',
  ])
})

it('tells who gets the money, whatever the button is called', () => {
  const transfer = `- main:
  - heading "Transfer" [level=1]
  - list:
    - listitem:
      - text: Amount
      - strong: 1,000.00 €
    - listitem:
      - text: To
      - strong: Ben Sato
  - button "Confirm" [ref=e1]`
  expect(read(transfer)).toEqual(['Page: Transfer', 'The page says: Amount · 1,000.00 €\nTo · Ben Sato'])
})

it('tells what a question is about, and what is selected', () => {
  const list = `- main:
  - textbox "Search": invoice
  - row [selected]:
    - cell "Ana Lunch on Thursday?"
  - row:
    - cell "Ben Price list"`
  const question = `${list}
  - dialog:
    - paragraph: Delete this mail?
    - paragraph: It can't be restored.
    - button "OK" [ref=e1]`
  expect(read(question)).toEqual([
    'Selected: Ana Lunch on Thursday?',
    "The page asks: Delete this mail?\nIt can't be restored.",
  ])
  const menu = `${list}
  - button "More":
    - menu:
      - menuitem:
        - button "Move to…  Inbox  Bills":
          - generic: Move to…
          - list:
            - listitem:
              - link "Inbox"
            - listitem:
              - link "Bills" [ref=e1]`
  expect(read(menu)).toEqual(['Menu: Move to…', 'Selected: Ana Lunch on Thursday?'])
  const comments = `- main:
  - combobox "With all selected" [form=0] [ref=e2]: Move to bin
  - button "Apply" [form=0] [ref=e1]
  - table:
    - row:
      - checkbox [form=0] [checked]
      - cell "Cheap watches"
      - button "Approve this comment": Approve
    - row:
      - checkbox [form=0]
      - cell "Nice garden"
      - button "Approve this comment": Approve
  - button "Edit status": Details`
  const entries = [{ label: 'With all selected', value: 'Move to bin', ref: 'e2' }]
  const told = ['With all selected: Move to bin', 'Selected: Cheap watches']
  expect(read(comments, { entries })).toEqual(told)
  // What nobody chose has less to do with it.
  expect(read(comments)).toEqual(told.toReversed())
})

it('tells all that a form sends, wherever its button stands', () => {
  const editor = `- main:
  - textbox "Name of the site" [form=0] [ref=e2]: Our street
  - generic:
    - textbox "Title" [form=1] [ref=e3]: Spring party
    - generic:
      - combobox "Template" [form=1] [ref=e4]: Plain
      - button "Publish" [form=1] [ref=e1]`
  expect(read(editor)).toEqual(['Title: Spring party', 'Template: Plain'])
  const notes = Array.from('abcdefghi', letter => `  - paragraph: Note ${letter}\n`).join('')
  const long = `- main:\n${notes}  - textbox "Title" [form=1]: Party\n  - button "Publish" [form=1] [ref=e1]`
  expect(read(long)).toEqual(['Title: Party', expect.stringMatching(/^The page says: Note a\n/)])
})

it('takes the title of a page for no field’s name, and tells a heading once', () => {
  const editor = `- main:
  - heading "Edit post"
  - generic:
    - generic:
      - textbox "Title" [form=0]: Fees
    - generic:
      - textbox [form=0]: Families pay 120 €.
  - generic:
    - heading "Categories"
    - generic:
      - 'button "Toggle panel: Categories" [expanded]'
  - button "Publish" [form=0] [ref=e1]`
  expect(read(editor)).toEqual(['Page: Edit post', 'Title: Fees', 'Entered: Families pay 120 €.'])
})

it('tells once what is switched on', () => {
  const product = `- main:
  - textbox "Price": "25.00"
  - generic:
    - switch "For sale" [checked]
    - generic [cursor=pointer]: For sale
  - generic:
    - text: Stock
    - switch "Sell more than there is"
  - button "Update" [ref=e1]`
  expect(read(product)).toEqual(['Price: 25.00', 'Still on: For sale', 'The page says: Stock'])
})

it('tells what is chosen in a list that the page draws itself, and what is ticked in a dialog', () => {
  const dialog = `- dialog "Cancel order":
  - radio "radio_button_checked The whole order" [checked]
  - radio "Some of it"
  - text: Reason
  - text: The customer gets to read it.
  - generic:
    - generic:
      - text: The customer asked
      - combobox [ref=e2]
    - button "Clear all"
  - button "Go on" [ref=e1]`
  expect(read(dialog)).toEqual([
    'Page: Cancel order',
    'Reason: The customer asked',
    'Still ticked: The whole order',
    'The page says: The customer gets to read it.',
  ])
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

it('tells who gets a mail or a right, however a page shows them', () => {
  const share = `- dialog "Share “Family”":
  - generic:
    - text: People
    - generic:
      - generic:
        - generic: Dora Diaz
        - button "×"
      - button "Everyone"
    - textbox "Add people"
  - generic [cursor=pointer]: May change everything
  - button "Cancel"
  - button "Share" [ref=e1]`
  expect(read(share)).toEqual([
    'Page: Share “Family”',
    'The page says: People\nDora Diaz · Everyone\nMay change everything',
  ])
})

it('tells the recipients that stand in a list of their own', () => {
  const mail = `- dialog:
  - text: To
  - listbox "Chips":
    - generic:
      - option "ben@example.org":
        - text: ben@example.org
      - button "Remove ben@example.org"
    - option "Everyone"
    - textbox "Add a recipient"
  - textbox "Subject": Keys
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual(['To: ben@example.org, Everyone', 'Subject: Keys'])
})

it('tells all that was entered before, unless it is told already', () => {
  const page = readingOf(`- table:
  - row:
    - cell "Corner shop"
    - cell "$54.20"
  - row "Bakery 3.50"
- textbox "Notes" [ref=e4]: Call Ben`)
  const entries = [
    { label: 'Payee', value: 'Corner shop', ref: 'e1' },
    { label: '', value: '54.2', ref: 'e2' },
    { label: 'Adults', value: '3', ref: 'e3' },
    { label: 'Notes', value: 'Call Ben', ref: 'e4' },
  ]
  const label = 'Entered before'
  const notes = { label, value: 'Notes: Call Ben', folds: true }
  expect(earlierEntries(entries, page, [])).toEqual([
    { label, value: 'Payee: Corner shop\n54.2\nAdults: 3' },
    notes,
  ])
  const sunday = readingOf('- checkbox "Sunday" [ref=e7]', undefined, new Map()).elements.get('e7')
  const switched = [
    { label: '', value: 'Disabled', before: 'Enabled', ref: 'e6', isChoice: true } as const,
    { label: 'Sunday', value: '', ref: 'e7', ...(sunday && { box: { ...sunday, flags: ['was-checked'] } }) },
  ]
  const unit = { label: '', value: '°F', ref: 'e8', isChoice: true } as const
  expect(earlierEntries([unit], page, [], { nameOf: () => 'Unit' })).toEqual([{ label, value: 'Unit: °F' }])
  expect(earlierEntries(switched, page, [], { thingOf: () => 'Watering' })).toEqual([
    { label, value: 'Watering · Enabled, now “Disabled”\nWatering · No longer ticked: Sunday' },
  ])
  const row = { label: 'Beside it', value: 'Corner shop · $54.20\nSeats · 3' }
  expect(earlierEntries(entries, page, [row])).toEqual([{ label, value: 'Adults: 3' }, notes])
  expect(earlierEntries(entries, page, [row, { label, value: 'Adults · 3' }])).toEqual([notes])
  const text = 'Leeks · water them daily,\nand carrots'
  const entered = { label: 'Plan', value: text, ref: 'e1' }
  expect(earlierEntries([entered], page, [entered])).toEqual([])
})

it('calls no field by what stands before an editor’s tools, or before the files that a mail brings', () => {
  const tools = ['Bold', 'Italic', 'Link'].map(tool => `      - button "${tool}"`).join('\n')
  const mail = `- main:
  - generic:
    - generic: Editor toolbars
    - toolbar:
${tools}
    - textbox [ref=e2]: Dear Yusuf
  - generic:
    - heading "Attachments"
    - generic:
      - button "Attach a file"
      - button "From the cloud"
    - generic:
      - combobox [ref=e3]:
        - option "Sent" [selected]
        - option "Drafts"
  - button "Send" [ref=e1]`
  expect(read(mail)).toEqual(expect.arrayContaining(['Entered: Dear Yusuf', 'Chosen: Sent']))
})

test.each([
  ['dialog:\n  - paragraph: Are you sure you want to delete this entry?', true],
  ['dialog "Bookings":\n  - paragraph: Are you sure you want to delete Tom Reed?', false],
  ['dialog:\n  - paragraph: Delete “the old one” and all that belongs to it?', false],
  ['article:\n  - heading "The lake is open again"', false],
  [`main:\n  - heading "Members"${'\n  - row:\n    - text: Ann\n    - button "Edit"'.repeat(3)}`, true],
])('says of what the page doesn’t name that it doesn’t: %s', (page, isUnnamed) => {
  const reading = readingOf(`- ${page}\n  - button "Yes" [ref=e1]`)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const details = withUnnamed(describeStep(asked, reading), 'delete')
  const told = "The page doesn't show here what this deletes"
  expect(details.some(({ value }) => value === told)).toBe(isUnnamed)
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

it('tells a chosen file before the settings that stand as they were', () => {
  const form = `- button "Browse" [form=0]
- switch "Check foreign keys" [checked] [was-checked] [form=0]
- combobox "Format" [form=0]:
  - option "SQL" [selected]
- button "Import" [form=0] [ref=e1]`
  const reading = readingOf(`- main:\n${form.replace(/^/gm, '  ')}`, { ...NO_FACTS, files: ['bookings.sql'] })
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told.map(({ label }) => label)).toEqual(['Files', 'Still on', 'Format'])
})

it('folds a tick that the page took away for what was entered beside it, and tells one that was taken away by hand', () => {
  const chain = new PressChain()
  const read = (phone: string, isNull: boolean, isActive: boolean) => {
    const flag = (isOn: boolean) => (isOn ? ' [checked]' : '')
    const page = readingOf(
      `- main:
  - table:
    - row:
      - cell "phone"
      - checkbox "No value" [form=0] [ref=e2]${flag(isNull)}
      - checkbox "Active" [form=0] [ref=e3]${flag(isActive)}
      - textbox [form=0] [ref=e4]: "${phone}"
  - button "Insert" [form=0] [ref=e1]`,
      NO_FACTS,
      chain.boxesOn(''),
    )
    chain.see(page)
    return page
  }
  const first = read('', true, true)
  chain.press(first.elements.get('e4'), first)
  const typed = read('030 77', false, true)
  chain.press(typed.elements.get('e3'), typed)
  const last = read('030 77', false, false)
  const entries = [{ label: '', value: '030 77', ref: 'e4' }]
  const { unticked } = chain
  const asked = { pressed: last.elements.get('e1'), isPurchase: false, isKey: false, entries, unticked }
  const told = describeStep(asked, last).filter(({ label }) => label === 'No longer ticked')
  expect(told.map(({ value, folds = false }) => [value, folds])).toEqual([
    [expect.stringContaining('Active'), false],
    [expect.stringContaining('No value'), true],
  ])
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

it.each([
  ['Are you sure?', 'Yes', ['Pressed: Refund', 'In the row of: Ann · 42 €']],
  ['Refund this order?', 'Yes', ['In the row of: Ann · 42 €']],
])('says for what a dialog asks "%s"', (question, yes, expected) => {
  const row = (name: string, ref: number) =>
    `  - row:\n    - cell "${name}"\n    - button "Refund" [ref=e${ref}]`
  const list = `- table:\n${row('Ann · 42 €', 1)}\n${row('Ben · 7 €', 2)}`
  const before = readingOf(list)
  const after = readingOf(`${list}\n- dialog:\n  - paragraph: ${question}\n  - button "${yes}" [ref=e3]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e1'), before, { isPlainClick: true })
  const pressed = after.elements.get('e3')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    ...expected,
    `The page asks: ${question}`,
  ])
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

it('calls a list that is drawn anew by no dialog that has closed over it', () => {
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
  const after = readingOf(files(['plan.txt', 'note.txt'], 'e8'))
  const chain = new PressChain()
  chain.press(before.elements.get('e912'), before)
  chain.press(asking.elements.get('e4'), asking, { isConsequential: true })
  const pressed = after.elements.get('e802')
  const opening = pressed && chain.openingOf(pressed, after)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual(['Which one: plan.txt', 'Page: Files'])
})

it.each([
  ['checkbox "Ben’s laptop" [checked]', 'Save', 'Still ticked: Ben’s laptop'],
  ['text: Are you sure?', 'Yes', 'Pressed: Share\nIn the row of: Bills\nThe page asks: Are you sure?'],
])('tells what is ticked and asked in a box that doesn’t call itself a dialog: %s', (shown, button, told) => {
  const list = `- table [ref=e2]:
  - row [ref=e3]:
    - cell "Bills"
    - button "Share" [ref=e4]
  - row [ref=e5]:
    - cell "Music"
    - button "Share" [ref=e6]`
  const [before, after] = [
    readingOf(list),
    readingOf(`${list}\n- generic [ref=e7]:\n  - ${shown}\n  - button "${button}" [ref=e1]`),
  ]
  const chain = new PressChain()
  chain.press(before.elements.get('e4'), before)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(details.map(({ label, value }) => `${label}: ${value}`).join('\n')).toContain(told)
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

it('tells no list of what else could be chosen', () => {
  const languages = Array.from({ length: 100 }, (_, index) => `    - option "Language ${index}"`).join('\n')
  const dialog = `- dialog "Translate the page?":\n  - generic:\n${languages}\n  - button "Publish" [ref=e1]`
  expect(read(dialog)).toEqual(['The page asks: Translate the page?'])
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

it('calls a field by its column, by the text before it, and by a name that opens a menu', () => {
  const hours = `- table:
  - row:
    - columnheader
    - columnheader "03:00 / 05:30"
    - columnheader
  - row:
    - columnheader
    - columnheader "Duration"
    - columnheader "Work"
  - row:
    - cell
    - cell:
      - textbox: "2:30"
    - cell:
      - textbox: Pruning
- button "Save" [ref=e1]`
  expect(read(hours).slice(0, 2)).toEqual(['Duration: 2:30', 'Work: Pruning'])
  const member = `- table:
  - row:
    - rowheader "Fee"
    - cell:
      - combobox
    - cell:
      - textbox: "45"
- button "Save" [ref=e1]`
  expect(read(member)).toEqual(['Fee: 45'])
  const right = '- main:\n  - combobox "Who can delete No one": No one\n  - button "Save" [ref=e1]'
  expect(read(right)).toEqual(['Who can delete: No one'])
  const draft = '- main:\n  - text: Draft of 20:05\n  - textbox: Beans\n  - button "Save" [ref=e1]'
  expect(read(draft)).toEqual(['Draft of 20:05: Beans'])

  const plant = `- generic:
  - text: menu
  - generic:
    - generic [cursor=pointer]:
      - text: Price
      - text: arrow_drop_down
    - spinbutton: "1.5"
  - button "Save" [ref=e1]`
  expect(read(plant)).toContain('Price: 1.5')

  const person = `- table:
  - row:
    - cell "Home"
    - cell:
      - heading "Clara" [level=3]
      - table:
        - row:
          - link "Phone"
          - cell
        - row:
          - cell:
            - textbox: 555 2020
        - row:
          - cell:
            - button "Save" [ref=e1]`
  expect(read(person)).toEqual(['Page: Clara', 'Phone: 555 2020'])

  const drawer = `- generic:
  - main:
    - table:
      - row:
        - checkbox "check_box" [checked]
        - cell "Blue cup"
      - row:
        - checkbox "check_box_outline_blank"
        - cell "Teapot"
  - article:
    - main:
      - heading "Edit 1 item"
      - button "check" [ref=e1]
      - generic:
        - generic:
          - checkbox "check_box" [checked]
          - text: Tell the shop
        - text: Sold from
        - textbox "YYYY-MM-DD": 2027-05-03`
  expect(read(drawer)).toEqual([
    'Page: Edit 1 item',
    'Selected: Blue cup',
    'Sold from: 2027-05-03',
    'Still ticked: Tell the shop',
  ])

  const stay = `- generic:
  - generic:
    - text: From
    - combobox:
      - option "May 3" [selected]
      - option "May 4"
  - button "Book" [ref=e1]`
  expect(read(stay)).toContain('From: May 3')
})

it.each([' ', '7', '7 ', '€', '*', '\n', '[', '('])('reads a long text of "%s" in no time', sign => {
  const text = JSON.stringify(`a${sign.repeat(30_000)}b`)
  const page = `- textbox ${text}: ${text}\n- text: ${text}\n- button ${text} [ref=e1]`
  const start = performance.now()
  read(page)
  classifyActivation(readingOf(page).elements.get('e1'), { kind: 'blank' })
  expect(performance.now() - start).toBeLessThan(2_000)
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

it('tells in no time what is changed in a long list with fields', () => {
  const row = (_: unknown, index: number) => `  - row:
    - cell:
      - checkbox
    - cell "Guest ${index}"
    - cell:
      - textbox [form=0] [ref=e${index + 2}]: "${index}"
    - cell:
      - checkbox [checked] [was-checked]`
  const head = ['Select', 'Name', 'Fee', 'Active'].map(name => `\n    - columnheader "${name}"`).join('')
  const rows = Array.from({ length: 1_000 }, row).join('\n')
  const list = `- table:\n  - row:${head}\n${rows}\n- button "Save" [form=0] [ref=e1]`
  const entries = [{ label: 'Fee', value: '500', ref: 'e502', before: '7' }]
  const start = performance.now()
  expect(read(list, { entries })).toEqual(['Guest 500: Fee: 500 (instead of 7)'])
  expect(performance.now() - start).toBeLessThan(4_000)
})

it('tells all of a form in which a single box is left open', () => {
  const transfer = `- main:
  - heading "Transfer" [level=1]
  - text: 500 € to Ben Sato
  - checkbox "Keep as a template"
  - button "Confirm" [ref=e1]`
  expect(read(transfer)).toEqual(['Page: Transfer', 'The page says: 500 € to Ben Sato'])
})

test.each([
  ['Pay now 09:59', 'Pay now 09:29', true],
  ['Pay now 09:59', 'Pay now 07:59', false],
  ['Pay 10 €', 'Pay 1000 €', false],
  ['Total 10.59 €', 'Total 10.29 €', false],
  ['Send (45)', 'Send (15)', true],
  ['Delete (3)', 'Delete (40)', false],
  ['Sent 3 minutes ago', 'Sent 4 minutes ago', true],
  ['3 mugs', '4 mugs', false],
  ['Film · 3.0 MiB · 75.2%', 'Film · 3.0 MiB · 80.1%', true],
  ['Interest: 1.2%', 'Interest: 9.9%', false],
  ['Ben’s laptop · 0 B/s (492 B)', 'Ben’s laptop · 12 KiB/s (3.1 MiB)', true],
])('%s is the same as %s half a minute later: %s', (before, after, isSame) => {
  expect(isSameMeanwhile(before, after, 30_000)).toBe(isSame)
})

test.each([
  ['Server · 107.35 MB', 'Server · 107.72 MB', true],
  ['Hall · 21.5 °C', 'Hall · 21,9 °C', true],
  ['Hall · 21.5 °C', 'Hall · 12 °C', false],
  ['Backup · 1 GB', 'Backup · 1 MB', false],
  ['Flour · 5.0 kg', 'Flour · 5.1 kg', false],
])('%s may have drifted to %s: %s', (before, after, isSame) => {
  expect(withoutDrift(before, after) === before).toBe(isSame)
})

it('tells from which day to which an appointment is moved, also where the days stand in a table of their own', () => {
  const { elements, ...rest } = readingOf(`- generic:
  - table:
    - row:
${['', 'Monday', 'Tuesday', 'Wednesday'].map(day => `      - cell "${day}"`).join('\n')}
  - table:
    - row:
      - cell "2"
      - cell "11"
      - cell [ref=e3]:
        - generic [cursor=pointer]: "12"
        - generic "Choir practice" [ref=e1]
      - cell "13" [ref=e2]`)
  const asked = { pressed: elements.get('e1'), onto: elements.get('e2'), isPurchase: false, isKey: false }
  expect(describeStep(asked, { elements, ...rest })).toEqual([
    { label: 'What is moved', value: 'Choir practice' },
    { label: 'Where from', value: 'Tuesday, 12 Choir practice' },
    { label: 'Where to', value: 'Wednesday, 13' },
  ])
})

it('tells to whom a mail goes that has its recipients beside an empty field', () => {
  const mail = (recipient: string) => `- generic:
  - button "Send" [ref=e1]
  - table:
    - row:
      - cell:
        - button "To:"
      - cell:
        - list:
          - ${recipient}
          - textbox
    - row:
      - cell "Subject:"
      - cell:
        - textbox: Lunch?`
  for (const recipient of [
    'listitem "ben@home.example"',
    'listitem: ben@home.example',
    'text: ben@home.example',
  ]) {
    expect(read(mail(recipient)).join('\n')).toContain('ben@home.example')
  }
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

it('tells the price of what is cancelled in a dialog, whatever else is chosen there', () => {
  const dialog = `- dialog "Cancel the order":
  - table:
    - row:
      - cell "Baking tin"
      - cell "3"
      - cell "53,90 €"
  - radio "The whole order" [checked]
  - radio "Some of it"
  - text: The buyer gets a letter
  - combobox "Reason": Asked by the buyer
  - button "Cancel these" [ref=e1]`
  expect(read(dialog)).toContain('The page says: Baking tin · 3 · 53,90 €')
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

it('tells the minus that a button before a sum shows, and none that only counts down', () => {
  const form = (before: string, behind = '') => `- main:
  - generic:
    - button "${before}"
    - textbox "Amount": "215.50"${behind && `\n    - button "${behind}"`}
  - button "Create" [ref=e1]`
  expect(read(form('Minus'))).toContain('Amount: −215.50')
  expect(read(form('Make positive'))).toContain('Amount: −215.50')
  expect(read(form('−', '+'))).toContain('Amount: 215.50')
  expect(read(form('Calculate'))).toContain('Amount: 215.50')
})

it('tells a sum that takes the place of another with the sign of both', () => {
  const form = (sum: string) => `- main:
  - generic:
    - button "Make positive"
    - textbox "Amount" [ref=e2]: "${sum}"
  - button "Save" [ref=e1]`
  const unsent = [readingOf(form('34.90'))]
  expect(read(form('39.90'), { unsent })).toContain('Amount: −39.90 (instead of −34.90)')
})

it('tells a month by its name, where its sums stand in one column and what they are in another', () => {
  const months = ['January', 'February'].map(
    (month, index) => `  - generic:
    - generic:
      - text: ${month}
      - button "Menu"${index === 0 ? ' [ref=e1]' : ''}
    - generic:
      - generic:
        - generic: "1,047.85"
        - generic: "-0.00"
        - generic: "-686.90"
      - generic:
        - generic: Available funds
        - generic: Overspent
        - generic: Budgeted
    - generic:
      - text: "To Budget:"
      - button "360.95"`,
  )
  expect(read(`- main:\n${months.join('\n')}`, { opensMenu: true })).toEqual(['Which one: January'])
})

it('tells in whole sentences what a dialog says, and names its field so, too', () => {
  const closing = `- dialog "Close account":
  - heading "Close account" [level=1]
  - generic:
    - text: Are you sure you want to close
    - strong: Owen
    - text: "?"
  - generic:
    - generic:
      - text: This account has a balance of
      - strong: "380.30"
      - text: ". To close this account, select a different account to transfer this balance to:"
    - textbox "Select account...": Nora
  - generic:
    - text: You can also
    - button "force close"
    - text: the account which will delete it permanently.
  - button "Cancel"
  - button "Close account" [ref=e1]`
  const told = read(closing)
  expect(told[0]).toBe(
    'This account has a balance of 380.30 . To close this account, select a different account to transfer this balance to: Nora',
  )
  expect(told.join()).toContain('You can also force close the account which will delete it permanently.')
})

it('tells a new price without what is chosen in the fields beside it', () => {
  const reading = readingOf(`- main:
  - heading "Teapot" [level=1]
  - combobox "Tax": Normal
  - generic:
    - spinbutton "Price" [ref=e2]: "25"
    - text: €
  - combobox "Stock": Counted
  - button "Save" [ref=e1]`)
  const entries = [{ label: 'Price', value: '25', ref: 'e2' }]
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
  const told = describeStep(asked, reading).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value)).toEqual(['Teapot', '25 €'])
})

it('calls a number beside a slider by what stands before both', () => {
  const reading = readingOf(`- generic:
  - generic:
    - text: Blinds
    - slider
    - spinbutton: "40"
  - generic:
    - text: Heating
    - slider
    - spinbutton [ref=e1]: "20"`)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  expect(describeStep(asked, reading)).toContainEqual({ label: 'Place', value: 'Heating' })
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

it('tells what was ticked and what no longer is, before what stood so, and takes settings for no selection', () => {
  const settings = (codes: string, maps: string) => `- main:
  - heading "Plugins" [level=1]
  - table:
    - row:
      - checkbox "Codes" [ref=e2]${codes} [box=1,1,9,9]
      - cell "Codes"
    - row:
      - checkbox "Maps" [ref=e3]${maps}
      - cell "Maps"
  - switch "Private" [checked] [ref=e4]
  - button "Save" [ref=e1]`
  const chain = new PressChain()
  const look = (codes: string, maps: string) => {
    const facts = { ...NO_FACTS, preset: ['1,1,9,9'] }
    const reading = readingOf(settings(codes, maps), facts, chain.boxesOn(''))
    chain.see(reading)
    const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
    return describeStep(asked, reading).map(({ label, value }) => `${label}: ${value}`)
  }
  look(' [checked]', '')
  const [page, ticked, gone] = ['Page: Plugins', 'Ticked: Maps', 'No longer ticked: Codes']
  expect(look('', ' [checked]').slice(0, 3)).toEqual([page, ticked, gone])
  chain.sent(undefined, ({ name }) => name === 'Codes')
  expect(look('', ' [checked]').slice(0, 2)).toEqual([page, ticked])
  expect(look('', ' [checked]')).not.toContain(gone)
})

it('takes no tick for one that went along where a menu only hides the names of what stands below', () => {
  const form = (box: string, menu = '') => `- main:
  - generic [ref=e3]:
    - checkbox ${box}
  - button "Add" [ref=${menu ? 'e6' : 'e5'}]${menu}`
  const chain = new PressChain()
  const look = (outline: string) => {
    const reading = readingOf(outline, NO_FACTS, chain.boxesOn(''))
    chain.see(reading)
    return reading
  }
  look(form('"Private" [ref=e2]'))
  const ticked = look(form('"Private" [checked] [ref=e2]'))
  chain.press(ticked.elements.get('e5'), ticked)
  look(form('[checked] [ref=e4]', '\n- dialog:\n  - menuitem "Person" [ref=e7]'))
  expect(chain.entries()).toEqual([])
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
const ORDER = `- main:
  - heading "Order 35" [level=1]
${'  - paragraph: Paid orders are sent on Monday.\n'.repeat(8)}  - table:
    - row:
      - cell "Subtotal"
      - cell:
        - text: 135,80 €
        - generic "Net": 113,17 €
    - row:
      - cell "Total"
      - cell:
        - text: 141,70 €
        - generic "Net": 119,07 €
  - button "Take the payment" [ref=e1]`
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

it('tells one total, and what the other number beside it is', () => {
  expect(read(ORDER, { isPurchase: true })).toContain('The page’s total: Total · 141,70 € · Net: 119,07 €')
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

it('tells what a page deletes only when it is saved, unless that was taken back', () => {
  const customer = (more = '') => `- main [ref=e2]:
  - heading "Ann Lee" [level=1] [ref=e3]
  - textbox "New password" [ref=e4]: 555 2020
  - list [ref=e5]:
    - listitem [ref=e6]:
      - text: 3 Lake Road
      - button "Delete" [ref=e7]
    - listitem [ref=e8]:
      - text: 9 Hill Street
      - button "Delete" [ref=e9]
  - button "Save" [ref=e1]${more}`
  const now = readingOf(customer())
  const told = (chain: PressChain) => {
    const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false }
    return describeStep({ ...asked, putOff: chain.putOff() }, now).map(
      ({ label, value }) => `${label}: ${value}`,
    )
  }
  const chain = new PressChain()
  chain.press(now.elements.get('e4'), now)
  chain.press(now.elements.get('e9'), now)
  expect(told(chain)).toContain('Pressed before: Delete: 9 Hill Street')
  const dialog = '\n- dialog [ref=e10]:\n  - text: Sure?\n  - button "Cancel" [ref=e11]'
  const asking = readingOf(customer(dialog))
  chain.press(asking.elements.get('e11'), asking)
  expect(told(chain).join()).not.toContain('Pressed before')
  // The page asked itself whether one is sure.
  chain.press(now.elements.get('e9'), now)
  chain.asksAbout(undefined)
  expect(told(chain).join()).not.toContain('Pressed before')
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

/** A list to choose from that shows what is chosen beside a field of no width, and says how to use it to those who can't see. */
const chooser = (chosen: string, ref = '') => `generic:
        - log [box=0,0,1,1]: Use Up and Down to choose options.
        - generic:
          - generic: ${chosen}
          - combobox [box=9,9,4,20]${ref}`

const payment = (danger: string) => `- generic:
  - navigation:
    - heading "Views" [level=3]
  - generic [ref=e20]:
    - heading "Payment" [level=2]
    - generic:
      - generic: Sum
      - generic: 780,00 €
    - textbox "Name" [ref=e2]: Rent
    - generic:
      - generic: Category
      - ${chooser('Housing', ' [ref=e3]')}
    - heading "Danger zone" [level=3]
    - ${danger}`

it('tells what a text or a choice that is saved at once takes the place of', () => {
  const page = payment('button "Delete"')
  expect(read(page.replace('[ref=e2]', '[ref=e1]'))).toEqual([
    'Page: Payment',
    'Instead of: Rent',
    'Category: Housing',
    'The page says: Sum · 780,00 €',
  ])
  const before = readingOf(page)
  const open = readingOf(`${page}\n  - listbox [ref=e30]:\n    - option "Health" [ref=e1]`)
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  const pressed = open.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, open)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, open)
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toContain('Chosen so far: Category: Housing')
  const box = '- main:\n  - checkbox "Share with everybody" [checked] [ref=e1]'
  expect(read(box)).toEqual(['From now on: not ticked'])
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

it('begins with the question of a dialog that names the thing, and with all of one that does not', () => {
  const dialog = (question: string) => `- dialog:
  - paragraph: It may come back with the next import.
  - paragraph: ${question}
  - button "Confirm" [ref=e1]`
  expect(read(dialog('Delete the payment Rent (780 €)?'))).toEqual([
    'The page asks: Delete the payment Rent (780 €)?',
    'The page says: It may come back with the next import.',
  ])
  expect(read(dialog('Delete it?'))).toEqual([
    'The page asks: It may come back with the next import.\nDelete it?',
  ])
})

it('tells only its own field of a button of which a page has several', () => {
  const settings = (part: string) => `- generic:
  - heading "Edit savings" [level=2] [ref=e5]${part}`
  const parts = `
  - generic [ref=e6]:
    - generic:
      - textbox "Merge into": Wages
      - button "Save" [ref=e7]
    - generic:
      - textbox "Delay": "3"
      - button "Save" [ref=e1]`
  const [before, after] = [readingOf(`- main:\n  - link "Savings" [ref=e9]`), readingOf(settings(parts))]
  const chain = new PressChain()
  chain.press(before.elements.get('e9'), before)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, after)
  expect(told.map(({ label, value }) => `${label}: ${value}`)).toEqual(['Page: Edit savings', 'Delay: 3'])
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
})

it.each([
  ['Unignore', 'Unignore: vm · 10.0.0.7'],
  ['Unignore vm', 'Unignore vm: vm · 10.0.0.7'],
  ['Remove', 'Taken out: vm · 10.0.0.7'],
  ['Entfernen vm', 'Taken out: vm · 10.0.0.7'],
  ['Close', 'Taken out: vm · 10.0.0.7'],
  ['×', 'Taken out: vm · 10.0.0.7'],
  ['', 'Taken out: vm · 10.0.0.7'],
])('tells of a row that "%s" took out of a dialog what that said', (button, line) => {
  const dialog = (rows: string) =>
    readingOf(`- dialog [ref=e3]:
  - heading "Settings"
  - table:
    - row:
      - cell "nas"
      - button "${button}" [ref=e4]${rows}
  - button "Save" [ref=e1]`)
  const before = dialog(`
    - row:
      - cell "vm"
      - cell "10.0.0.7"
      - button "${button}" [ref=e2]`)
  const after = dialog('')
  const chain = new PressChain()
  chain.see(before)
  chain.press(before.elements.get('e2'), before)
  chain.see(after)
  const asked = { pressed: after.elements.get('e1'), isPurchase: false, isKey: false, taken: chain.taken() }
  const told = describeStep(asked, after).map(({ label, value }) => `${label}: ${value}`)
  expect(told[1]).toBe(line)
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
    const page = readingOf(outline)
    chain.press(page.elements.get(ref), page)
  }
  const now = readingOf(`${dialog}\n  - button "Save" [ref=e1]`)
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

it('gives the time beside a date the name that stands before both', () => {
  const event = `- main:
  - textbox "Title": Choir
  - generic:
    - generic: From
    - generic:
      - textbox "From": 7 January
      - textbox: "19:30"
  - button "Save" [ref=e1]`
  expect(read(event)).toEqual(['Title: Choir', 'From: 7 January', 'From: 19:30'])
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

it('tells nothing that stands here and there on the page of a button at its head', () => {
  const editor = `- generic:
  - generic:
    - text: House
    - button "Deploy" [ref=e1]
  - generic:
    - generic: Check the light
    - button "watch"
    - generic: Tell Anna`
  expect(read(editor)).toEqual(['The page says: House'])
})

it('names the page that a dialog was opened on, and what was chosen in a list that it draws itself', () => {
  const order = `- main [ref=e2]:
  - heading "Order 35" [level=1] [ref=e3]
  - generic [ref=e4]:
    - text: Customer
    - button "Give it to another" [ref=e5]`
  const dialog = `
- dialog "Give it to another" [ref=e6]:
  - text: Customer
  - generic:
    - generic:
      - generic [box=10,10,90,20]:
        - generic: Ann Lee
        - generic: ann@home.example
      - combobox [box=110,10,200,20] [ref=e7]
    - button "Clear all":
      - generic [aria-hidden]: ×
  - button "OK" [ref=e1]`
  const [before, now] = [readingOf(order), readingOf(order + dialog)]
  const chain = new PressChain()
  chain.press(before.elements.get('e5'), before)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(told.slice(0, 3).map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Page: Give it to another',
    'Opened on: Order 35',
    'Customer: Ann Lee ann@home.example',
  ])
})

it('tells which boxes were pressed that the page draws without saying whether they are ticked', () => {
  const page = readingOf(`- main [ref=e2]:
  - heading "Shipping" [level=1] [ref=e3]
  - textbox "Code" [ref=e4]: shipping
  - generic [ref=e5] [cursor=pointer]: ReadOrder
  - generic [ref=e6] [cursor=pointer]: UpdateOrder
  - generic [ref=e7] [cursor=pointer]: UpdatePrice
  - button "Save" [ref=e1]`)
  const chain = new PressChain()
  for (const ref of ['e5', 'e6', 'e7', 'e5']) chain.press(page.elements.get(ref), page)
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, unseen: chain.unseen() }
  expect(describeStep(asked, page)).toContainEqual({
    label: 'Pressed before',
    value: 'UpdateOrder, UpdatePrice',
  })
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

it('takes what stands in a list’s own filter for no entry, whatever text stands before that', () => {
  const choose = (name: string) => `- dialog:
  - heading "Link plan" [level=2]
  - generic:
    - text: "Choose the plan that this payment belongs to:"
    - generic:
      - textbox "${name}": Current account
      - button "Clear search term"
    - button "Create New"
  - generic [ref=e1] [cursor=pointer]:
    - text: House loan
    - text: 02/02/2027`
  const told = (name: string) => read(choose(name)).some(line => line.endsWith(': Current account'))
  expect(told('Filter plans…')).toBe(false)
  expect(told('Note')).toBe(true)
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

it('names by the path above it what a page belongs to that is only called by its deed', () => {
  const reading = readingOf(
    `- paragraph:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?db=choir&table=payments
  - text: » Create trigger
- heading "Create trigger"
- generic:
  - textbox "Name": stamp
  - button "Save" [ref=e1]`,
    { ...NO_FACTS, address: 'https://data.example/?db=choir&trigger=payments' },
  )
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'payments » Create trigger' })
})

it.each([
  {
    name: 'by its heading and its path, where only its address says which one it is',
    address: 'http://house.example/web-shop',
    page: `- generic:
  - link "Home":
    - /url: .
  - text: ">"
  - link "web-shop":
    - /url: web-shop
- heading "Process status"
- row "Name web-shop"
- button "Stop service" [ref=e1]`,
    told: ['Page: web-shop » Process status'],
  },
  {
    name: 'by what its address names and the page shows',
    address: 'http://house.example/info?type=2&host=web-1&service=Disk&group=all',
    page: `- text: On host
- link "web-1":
  - /url: ?host=web-1
- text: (Disk)
- link "Disable notifications" [ref=e1]:
  - /url: cmd?type=23`,
    told: ['Page: web-1 » Disk'],
  },
  {
    name: 'by the sentence above its form, with what the form was opened for',
    address: 'http://house.example/cmd?host=web-1',
    page: `- generic: You are requesting to schedule downtime for a host
- alert: The last request was lost. Please try again.
- generic:
  - text: "Host:"
  - textbox: web-1
  - text: "Hours:"
  - textbox: "2"
  - button "Commit" [ref=e1]`,
    told: ['Page: You are requesting to schedule downtime for a host', 'Host: web-1', 'Hours: 2'],
  },
  {
    name: 'by the first field of the one thing that its form changes',
    address: 'http://house.example/users?action=edit&userid=4',
    page: `- heading "Users"
- generic:
  - text: "* Username"
  - textbox "* Username": clara
  - text: Language
  - textbox "Language": en
  - checkbox "Active" [checked]
  - button "Update" [ref=e1]`,
    told: ['Page: Users', 'Username: clara', 'Language: en', 'Still ticked: Active'],
  },
  {
    name: 'by what it was opened for, and not by the company that all pages of the site name',
    address: 'http://house.example/contact?company=garden&id=11&tab=notes',
    page: `- link "Contacts":
  - /url: /list?company=garden
- text: garden
- tab "Notes" [selected]
- generic:
  - textbox "Note": Called today
  - button "Save" [ref=e1]`,
    opener: 'Mia Wolf',
    told: ['Page: Mia Wolf · 11', 'Open now: Notes', 'Note: Called today'],
  },
  {
    name: 'by its path alone, where a list has its menu and a field its name',
    address: 'http://house.example/?table=payments',
    page: `- generic:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?table=payments
- list:
  - listitem: Browse
- text: Browse
- generic:
  - textbox "Rename to": payments
  - textbox "Comment": Old ones
  - button "Save" [ref=e1]`,
    told: ['Page: payments', 'Rename to: payments', 'Comment: Old ones'],
  },
  {
    name: 'by its path and by the row that its form was opened for',
    address: 'http://house.example/?table=payments',
    page: `- generic:
  - link "choir":
    - /url: ?db=choir
  - text: »
  - link "payments":
    - /url: ?table=payments
- generic:
  - table:
    - row:
      - columnheader "Column"
      - columnheader "Value"
    - row:
      - cell "fee"
      - cell:
        - textbox: "14"
  - button "Go" [ref=e1]`,
    opener: 'Mia Wolf',
    told: ['Page: payments » Mia Wolf · 11', 'fee: 14'],
  },
])('names a page without a telling title $name', ({ address, page, opener, told }) => {
  const reading = readingOf(page, { ...NO_FACTS, address })
  const row = (...cells: readonly string[]) => `- row:\n${cells.map(cell => `  - ${cell}`).join('\n')}`
  const list = readingOf(
    [row('cell "11"', `link "${opener}" [ref=e5]`), row('cell "12"', 'link "Tom Rees"')].join('\n'),
  )
  const link = opener ? list.elements.get('e5') : undefined
  const openedThing = link && {
    opener: link,
    from: 'http://house.example/list?company=garden',
    parts: ['11'],
  }
  const details = describeStep(
    { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, openedThing },
    reading,
  )
  const plain = details.filter(({ folds }) => !folds)
  expect(plain.map(({ label, value }) => `${label}: ${value}`)).toEqual(told)
})

it('calls a text by what stands before it in its row, also where other rows have texts, too', () => {
  const form = (town: string) =>
    readingOf(`- generic:
  - table:
    - row:
      - cell:
        - checkbox
      - cell "name"
      - cell:
        - textbox [ref=e2]: Mia Wolf
      - cell:
        - textbox
    - row:
      - cell:
        - checkbox
      - cell "town"
      - cell:
        - textbox [ref=e3]: ${town}
      - cell:
        - textbox
  - button "Go" [ref=e1]`)
  const now = form('Sund')
  const told = describeStep(
    { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent: [form('Holm')] },
    now,
  )
  expect(told).toContainEqual({ label: 'town', value: 'Sund (instead of Holm)' })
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

it('tells nothing of a form that was sent on the page that came after it', () => {
  const page = (outline: string, address: string) => ({ ...readingOf(outline), address, document: 'one' })
  const form = page('- heading "New payment" [level=1]\n- button "Create" [ref=e2]', '/new')
  const row = (name: string, ref: string) =>
    `  - row:\n    - cell "${name}"\n    - textbox "Note" [ref=${ref}]: May`
  const list = page(`- table [ref=e3]:\n${row('Rent', 'e1')}\n${row('Fee', 'e4')}`, '/list')
  const chain = new PressChain()
  chain.press(form.elements.get('e2'), form, { isConsequential: true })
  chain.see(list)
  const pressed = list.elements.get('e1')
  const found = pressed && chain.openingOf(pressed, list)
  const opening = found && { ...found, isWholePage: false }
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, list)
  expect(details.map(({ value }) => value)).toEqual(['May', 'Rent'])
})

it('calls a page by the link that led there, and not by the balance beside its name', () => {
  const reading = readingOf('- link "Savings -62.02" [ref=e1]:\n  - text: Savings\n  - text: "-62.02"')
  const opener = reading.elements.get('e1')
  expect(opener && nameOfOpened({ opener, from: '/', parts: ['7'] }, '')).toBe('Savings')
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

it.each([
  ['Group 1', '', ['Name: Neighbours', 'Which one: a new one']],
  ['Untitled', 'Add', ['Name: Neighbours', 'Which one: a new one']],
  ['Family', '', ['Name: Neighbours (instead of Family)']],
])(
  'tells what an entry took the place of only where "%s" was no proposal for something new',
  (first, name, lines) => {
    const page = (outline: string) => ({
      ...readingOf(outline),
      address: '/',
      document: 'one',
      told: new Set(['family', 'untitled']),
    })
    const list = `- button "${name}" [ref=e1]\n- text: Family`
    const form = (value: string) =>
      page(`${list}\n- dialog [ref=e2]:\n  - textbox "Name" [ref=e3]: ${value}\n  - button "Save" [ref=e4]`)
    const [before, opened, filled] = [page(list), form(first), form('Neighbours')]
    const chain = new PressChain()
    chain.press(before.elements.get('e1'), before)
    chain.press(opened.elements.get('e3'), opened)
    chain.enter([{ label: 'Name', value: 'Neighbours', ref: 'e3', before: first }])
    chain.see(filled)
    const pressed = filled.elements.get('e4')
    const opening = pressed && chain.openingOf(pressed, filled)
    const entries = chain.entries()
    const asked = { pressed, isPurchase: false, isKey: false, opening, entries, unsent: chain.unsent }
    const told = describeStep(asked, filled).map(({ label, value }) => `${label}: ${value}`)
    expect(told.filter(line => /^(?:Name|Which one)/.test(line)).toSorted()).toEqual(lines)
  },
)

it('tells what a new account is called whose "Save" waits for its password, and takes its settings for no selected rows', () => {
  const page = (outline: string) => ({ ...readingOf(outline), address: '/', document: 'one' })
  const right = (name: string, flags: string) =>
    `  - generic:\n    - generic:\n      - checkbox "${name}"${flags}\n      - text: ${name}\n    - generic "Clear ${name}" [cursor=pointer]`
  const dialog = (password: string, save: string, sees = ' [checked]') =>
    page(`- button "Add user" [ref=e2]
- dialog "User" [ref=e3]:
  - textbox "Name" [ref=e4]: Ilse
  - textbox "Password" [secret] [ref=e5]${password}
${right('Sees all', `${sees} [ref=e6]`)}
${right('Writes', ' [checked] [ref=e7]')}
  - generic [ref=e8]:
    - button "Save"${save}`)
  const [list, empty, filled] = [
    page('- button "Add user" [ref=e2]'),
    dialog('', ' [disabled]'),
    dialog(': ••••', ' [ref=e1]'),
  ]
  const chain = new PressChain()
  chain.press(list.elements.get('e2'), list)
  chain.press(empty.elements.get('e5'), empty)
  const field = empty.elements.get('e5')
  expect(field && describePassword(field, empty)).toContainEqual({ label: 'Which one', value: 'Ilse' })
  const pressed = filled.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, filled)
  expect(opening).toMatchObject({ isForNew: true, part: { ref: 'e3' } })
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening }, filled)
  expect(told.map(({ label }) => label)).not.toContain('Selected')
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

it('tells nothing of a box around a list that only says what that is called and holds', () => {
  const lamps = (chosen: string) => `- generic:
  - combobox [ref=e2]:
    - generic: Scene ${chosen}
    - combobox "Scene" [ref=e3]: ${chosen}
  - button "All off" [ref=e1]`
  expect(read(lamps('Film night')).filter(line => line.includes('Film night'))).toEqual(['Scene: Film night'])
})

it('folds away what stands untouched in a form, where something was entered beside it', () => {
  const scene = `- generic:
  - generic:
    - textbox "Scene name" [ref=e2]: Film night
    - textbox "On time" [ref=e3]: 20:00
    - checkbox "Easy mode" [checked] [ref=e4]
    - button "Save" [ref=e1]
  - generic:
    - heading "Lamps" [level=2]
    - textbox "Brightness" [ref=e5]: 25`
  const entries = [{ label: 'Brightness', value: '25', ref: 'e5', before: '15' }]
  const page = readingOf(scene)
  const told = describeStep(
    { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries },
    page,
  )
  expect(told.filter(({ folds }) => !folds)).toEqual([{ label: 'Page', value: 'Lamps' }])
  expect(told.map(({ value }) => value)).toContain('Brightness: 25 (instead of 15)')
})

it.each([
  ['Edit', ['Page: Folder', 'Keep: 12 (instead of 5)']],
  ['New', ['Page: Folder', 'Which one: a new one', 'Keep: 12', 'Scan every: 3600']],
])('tells what stays as it was only in what a press on “%s” didn’t open to be changed', (name, told) => {
  const page = `- button "${name}" [ref=e2]`
  const dialog = `${page}
- dialog "Folder" [ref=e3]:
  - spinbutton "Keep" [ref=e4]: "12"
  - spinbutton "Scan every" [ref=e5]: "3600"
  - button "Save" [ref=e1]`
  const [before, after] = [readingOf(page), readingOf(dialog)]
  const chain = new PressChain()
  chain.press(before.elements.get('e2'), before)
  const pressed = after.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, after)
  const entries = [{ label: 'Keep', value: '12', ref: 'e4', before: '5', isForNew: name === 'New' }]
  expect(read(dialog, { opening, entries })).toEqual(told)
})

it('tells what a page asks above a long list of links', () => {
  const items = Array.from({ length: 30 }, (_, index) => `    - listitem:\n      - link "Cream ${index}"`)
  const page = `- main:
  - heading "Delete multiple objects" [level=1]
  - paragraph: Are you sure you want to delete the selected medicines? All of these will be deleted:
  - heading "Objects" [level=2]
  - list:
${items.join('\n')}
  - button "Yes, I’m sure" [ref=e1]`
  expect(read(page).join()).toContain('Are you sure you want to delete the selected medicines?')
})

it('calls a row by the button that opens it, where nothing else tells it from the others', () => {
  const row = (name: string, ref: string) =>
    `  - row:\n    - button "${name}"\n    - link [ref=${ref}] [acts]:\n      - img "add"\n`
  const files = `- table:\n${row('Summer in Porto.mp4', 'e1')}${row('Christmas.mp4', 'e2')}`
  expect(read(files)).toEqual(['In the row of: Summer in Porto.mp4'])
})

it('tells for Enter all of the form whose fields are rows of a table', () => {
  const row = (name: string, value: string, ref: string) =>
    `  - row:\n    - cell "${name}"\n    - cell "int"\n    - cell:\n      - textbox [form=1] [ref=${ref}]: ${value}`
  const head = '  - row:\n    - columnheader "Column"\n    - columnheader "Type"\n    - columnheader "Value"'
  const form = `- table:\n${head}\n${row('number', 'A 46', 'e2')}\n${row('amount', '18', 'e1')}\n- button "Save"`
  const entries = [{ label: 'amount', value: '18', ref: 'e1', before: '12' }]
  expect(read(form, { isKey: true, entries }).slice(0, 2)).toEqual([
    'amount: 18 (instead of 12)',
    'number: A 46',
  ])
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

it('takes what stands beside the head of a row for no name of that row', () => {
  const row = (head: string, ref: string, text: string) =>
    `  - row:\n    - rowheader "${head}"\n    - cell:\n      - textbox [ref=${ref}]: ${text}`
  const form = `- table:\n${row('town', 'e2', 'Graz')}\n${row('note', 'e3', 'Call')}\n- button "Save" [ref=e1]`
  const reading = readingOf(form)
  const entries = [{ label: 'town', value: 'Graz', ref: 'e2', before: 'Wien' }]
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
  expect(describeStep(asked, reading)).toContainEqual({ label: 'town', value: 'Graz (instead of Wien)' })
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

it('calls a box by its own name where its row only explains that', () => {
  const setting = (name: string, ref: string, why: string) => `
  - row:
    - rowheader "${name} ${why}"
    - cell:
      - checkbox "${name}" [ref=${ref}]`
  const page = `- table:${setting('Natural order', 'e1', 'Sorts names.')}${setting('Hints', 'e2', 'Shows them.')}`
  const box = readingOf(page).elements.get('e1')
  expect(box && labelOfBox(box)).toBe('Natural order')
})

it('takes the rights in a form for no selected rows, and calls each by all that its row says', () => {
  const rights = ['Alter', 'Delete'].map(
    (right, index) => `  - row:
    - cell "Table"
    - cell "${right}"
    - cell:
      - checkbox${index === 1 ? ' [checked]' : ''}
    - cell:
      - checkbox`,
  )
  const form = `- textbox "Username": carla\n- table:\n${rights.join('\n')}\n- button "Save" [ref=e1]`
  expect(read(form)).toEqual(['Username: carla', 'Still ticked: Table · Delete'])
})

it('tells a cell by its row and by the head that stands above it, also where another head has several cells', () => {
  const cell = (text: string, x: number) => `    - cell "${text}" [box=${x},40,50,20]`
  const table = `- table:
  - row:
    - columnheader [box=0,0,100,20]
    - columnheader "id" [box=100,0,50,20]
    - columnheader "title" [box=150,0,50,20]
    - columnheader "stock" [box=200,0,50,20]
  - row:
${cell('Edit', 0)
  .replace(/cell "Edit"/, 'cell')
  .concat(':\n      - button "Edit"')}
${cell('', 50).replace(' ""', '').concat(':\n      - button "Copy"')}
${cell('7', 100)}
${cell('Oak chair', 150)}
    - cell [box=200,40,50,20]:
      - textbox [ref=e2]: "5"
- button "Save" [ref=e1]`
  const entries = [{ label: '', value: '5', ref: 'e2', before: '4' }]
  expect(read(table, { entries })[0]).toBe('7 · Oak chair: stock: 5 (instead of 4)')
})

test.each([
  ['the computer that a sensor belongs to', 'sensors?hostid=7&itemid=12', 'cellar » Sensors'],
  ['the computer whose sensors are listed', 'sensors?filter_hostids[0]=7', 'cellar » Sensors'],
  ['none that only has the same number', 'sensors?userid=7', 'Sensors'],
])('names by the link to it %s', (_, address, title) => {
  const page = `- banner:
  - heading "Sensors" [level=1]
- link "Home":
  - /url: /
- link "cellar":
  - /url: /host?action=edit&hostid=7
- link "Triggers":
  - /url: /triggers?filter_set=1&filter_hostids[0]=7
- table:
  - row:
    - cell:
      - heading "With triggers" [level=3]
- textbox "Name": Heat
- checkbox "Enabled" [checked]
- button "Delete" [ref=e1]`
  const reading = { ...readingOf(page), address: `http://site.example/${address}` }
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const told = describeStep(asked, reading).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value).toSorted()).toEqual(['Heat', title].toSorted())
})

it('calls a box that is drawn as an icon, and the field below it, by the text beside that', () => {
  const part = (name: string, icon: string, flag: string, value: string) => `  - generic:
    - generic:
      - checkbox "${icon}"${flag}
      - generic: ${name}
    - textbox: ${value}`
  const page = `- main:
${part('Harbour', 'check_box', ' [checked]', 'Oban')}
${part('Rent', 'check_box_outline_blank', '', '')}
  - button "Save" [ref=e1]`
  expect(read(page)).toEqual(['Harbour: Oban', 'Still ticked: Harbour'])
})

it('tells in full what “Yes” answers beside a box, also where the question names no deed', () => {
  const page = `- main:
  - group "Do you really want to execute this?":
    - code: DELETE FROM members WHERE id = 4
  - group:
    - checkbox "Check foreign keys"
    - button "Yes" [ref=e1]
    - button "No"`
  expect(read(page)).toEqual([
    'The page asks: Do you really want to execute this?\nDELETE FROM members WHERE id = 4',
  ])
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

it('names an open mail also where only its folded text says the same', () => {
  const mail = `- main:
  - heading "Keys"
  - generic: Hello Anna, this is about Keys.
  - paragraph: Can you answer by Friday?
  - button "Delete" [ref=e1]`
  expect(read(mail)[0]).toBe('Page: Keys')
})

it('calls a row of a list to write in by its own head, and leaves the others to the folded lines', () => {
  const row = (name: string, index: number) => `  - row:
    - cell:
      - checkbox
    - rowheader:
      - link "${name}":
        - /url: /members/${index}
    - cell "${index}@example.org"
    - cell:
      - spinbutton [ref=e${index + 20}]: "4${index % 10}.00"
    - cell:
      - checkbox [checked]`
  const names = Array.from({ length: 18 }, (_, index) => `Member ${index}`)
  const reading = readingOf(`- combobox "Action": None
- table:
  - row:
    - columnheader:
      - checkbox
${['Name', 'Email', 'Fee', 'Active'].map(head => `    - columnheader "${head}"`).join('\n')}
${names.map(row).join('\n')}
- button "Save" [ref=e1]`)
  const shown = (entries: NonNullable<AskedStep['entries']>) => {
    const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
    const plain = describeStep(asked, reading).filter(({ folds }) => !folds)
    return plain.map(({ label, value }) => `${label}: ${value}`)
  }
  expect(shown([{ label: '', value: '45.00', ref: 'e25' }])).toEqual(['Member 5: Fee: 45.00'])
  expect(shown([])).toEqual(['Action: None'])
})

it('begins with what a whole page asks about a deed, and not with what a mail asks', () => {
  const page = (question: string) => `- main:
  - heading "Clara Reed" [level=1]
  - paragraph: ${question}
  - heading "Objects" [level=2]
  - text: Payment of 40.00
  - button "Yes" [ref=e1]`
  const question = 'Do you want to delete the member Clara Reed?'
  expect(read(page(question))[0]).toMatch(/^The page asks: .*\nDo you want to delete/)
  expect(read(page('Will you come to the lake on Sunday?')).join()).not.toContain('The page asks')
})

it('tells which rows a form still deletes when it shows them anew, but not who may delete', () => {
  const table = (columns: readonly string[]) => `- table:
  - row:
    - columnheader "Name"
${columns.map(column => `    - columnheader "${column}"`).join('\n')}
  - row:
    - cell "Luna"
${columns.map(column => `    - cell:\n      - checkbox ${column === 'Neutered' ? '' : '[checked]'}`).join('\n')}
- textbox "Phone": 22
- button "Save" [ref=e1]`
  const asked = read(table(['Neutered', 'Delete?']), { entries: [{ label: 'Phone', value: '22', ref: '' }] })
  expect(asked).toContain('Still ticked: Luna: Delete?')
  const rights = readingOf(table(['View', 'Delete']))
  const boxes = [...rights.elements.values()].filter(({ role }) => role === 'checkbox')
  expect(sentBoxes(boxes, true).filter(({ folds }) => !folds)).toEqual([])
})

it('tells what was moved into another list of a form, by the name of that list', () => {
  const lists = (free: string, given: string) =>
    readingOf(`- group [ref=e2]:
  - text: Groups
  - listbox "Groups Choose some below" [ref=e3]:${free}
  - text: Chosen groups
  - listbox "Chosen groups Take some out" [ref=e4]:${given}
  - textbox "Name" [ref=e5]: lea
  - button "Save" [ref=e1]`)
  const option = '\n    - option "Choir"'
  const [before, now] = [lists(option, ''), lists('', option)]
  const told = describeStep(
    { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent: [before] },
    now,
  )
  expect(told).toContainEqual({ label: 'Chosen groups', value: 'Choir' })
})

it('tells what a list showed before, unless that only says what its commands are for', () => {
  const list = (options: readonly string[]) => `- heading "Office printer"
- combobox [ref=e1]:
${options.map((option, at) => `  - option "${option}"${at === 0 ? ' [selected]' : ''}`).join('\n')}`
  const commands = ['Maintenance', 'Pause Printer', 'Cancel All Jobs', 'Move All Jobs', 'Reject Jobs']
  expect(read(list(commands)).join()).not.toContain('Instead of')
  expect(read(list(['Idle', 'Busy', 'Off']))).toContain('Instead of: Idle')
})

it('tells what a question announces, with the names of the many at a glance', () => {
  const pets = Array.from({ length: 9 }, (_, index) => `          - listitem: "Pet: Luna ${index}"`)
  const page = `- main:
  - heading "Delete" [level=1]
  - paragraph: Are you sure you want to delete the owner "Tom Reed"? All of these will be deleted, too:
  - heading "Summary" [level=2]
  - list:
    - listitem: "Pets: 9"
  - heading "Objects" [level=2]
  - list:
    - listitem:
      - text: "Owner: Tom Reed"
      - list:
${pets.join('\n')}
  - button "Yes, I’m sure" [ref=e1]
  - link "No, take me back":
    - /url: /owners/2`
  const [asked, ...more] = read(page)
  expect(asked).toMatch(/^The page asks: Are .*, too:\nPets: 9\nOwner: Tom Reed · Pet: Luna 0 · .* …$/)
  expect(more).toEqual([expect.stringMatching(/^The page says: Summary\nObjects\nOwner: .*Luna 8$/)])
})

it('tells what a name was before it was written anew', () => {
  const dialog = `- dialog:
  - textbox "Name" [ref=e2]: Espresso machine
  - button "Close" [ref=e1]`
  const entry = { label: 'Name', value: 'Espresso machine', ref: 'e2', before: 'Coffee machine' }
  expect(read(dialog, { entries: [entry] })).toEqual(['Name: Espresso machine (instead of Coffee machine)'])
})

it('calls a cell that is written anew what it was, and not by the command beside it in each row', () => {
  const row = (name: string) => `  - generic:
    - ${name}
    - gridcell "Create rule"`
  const payees = `- generic:
${row('textbox [ref=e1]: Anders Holm')}
${['Book Nook', 'Nina Falk'].map(name => row(`gridcell "${name}"`)).join('\n')}`
  expect(read(payees)).toEqual(['Instead of: Anders Holm'])
  // The user has refused another name before.
  const refused = { label: '', value: 'Anders Holm', ref: 'e1', before: 'Andy', answer: 'no' as const }
  expect(read(payees, { entries: [refused] })).toContain('Instead of: Andy')
})

it('tells what “Confirm” means below a warning that asks nothing', () => {
  const warning = `- dialog "Locked":
  - text: Deleting locked payments may change your balance.
  - button "Cancel"
  - button "Confirm" [ref=e1]`
  expect(read(warning)).toContain('The page says: Deleting locked payments may change your balance.')
  const folded = describeStep(
    { pressed: readingOf(warning).elements.get('e1'), isPurchase: false, isKey: false },
    readingOf(warning),
  ).filter(({ folds }) => folds)
  expect(folded).toEqual([])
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

it('tells the state that a tile shows, which a press turns round', () => {
  const tile = (name: string, state: string, ref = '') => `  - generic [cursor=pointer]${ref}:
    - generic "Lock"
    - generic: ${name}
    - generic: ${state}`
  const home = `- main:\n${tile('Front door', 'Locked', ' [ref=e1]')}\n${tile('Cellar door', 'Open')}`
  expect(read(home)).toContain('Shows now: Locked')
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

it('tells which texts were taken out of a form, and what its page has changed on another tab', () => {
  const page = (fields: string) =>
    readingOf(`- dialog "Settings" [ref=e2]:
  - tablist [ref=e3]:
    - tab "General" [ref=e4]
    - tab "Limits" [ref=e5]
  - generic [ref=e6]:${fields}
  - button "Save" [ref=e1]`)
  const general = (name: string, note: string, key: string) =>
    page(`
    - textbox "Name" [ref=e7]: "${name}"
    - textbox "Note" [ref=e8]: "${note}"
    - textbox "API Key" [ref=e9]: ${key}
    - button "Generate" [ref=e10]`)
  const chain = new PressChain()
  const first = general('Ann', '', 'k7w2')
  chain.press(first.elements.get('e10'), first)
  const now = general('', '', 'p3x9')
  chain.see(now)
  chain.enter([
    { label: 'Name', value: '', ref: 'e7', before: 'Ann' },
    { label: 'Note', value: '', ref: 'e8', before: '' },
  ])
  const shown = (reading: PageReading) => read(reading, { entries: chain.entries(), unsent: chain.unsent })
  expect(shown(now)).toEqual([
    'Page: Settings',
    'Name: empty (instead of Ann)',
    'API Key: •••••• (4 characters, hidden)',
  ])
  chain.press(now.elements.get('e5'), now)
  const limits = page('\n    - textbox "Speed" [ref=e11]: "300"')
  chain.see(limits)
  expect(shown(limits)).toContain(
    'Entered before: Name: empty (instead of Ann)\nAPI Key: •••••• (4 characters, hidden)',
  )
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

it('takes for entered what a press filled into a field, until that has gone out', () => {
  const page = (day: string) =>
    readingOf(`- main [ref=e2]:
  - textbox "Amount" [ref=e3]: "30"
  - textbox "Day" [ref=e4]${day && `: ${day}`}
  - link "Today" [ref=e5]:
    - /url: "#"
  - button "Save" [ref=e1]`)
  const [before, now] = [page('2 May'), page('7 May')]
  const chain = new PressChain()
  chain.press(before.elements.get('e5'), before)
  chain.see(now)
  const shown = () => {
    const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent: chain.unsent }
    const plain = describeStep(asked, now).filter(({ folds }) => !folds)
    return plain.map(({ label, value }) => `${label}: ${value}`)
  }
  expect(shown()).toEqual(['Day: 7 May (instead of 2 May)'])
  chain.sent()
  expect(shown()).toEqual(['Amount: 30', 'Day: 7 May'])
})

it('tells in a dialog that opens again for another thing only what is changed there since', () => {
  const page = (dialog = '') =>
    readingOf(`- main [ref=e2]:\n  - button "Edit" [ref=e3]${dialog}`, NO_FACTS, chain.boxesOn(''))
  const dialog = (name: string, address: string, states: readonly string[]) =>
    page(`
- dialog [ref=e4]:
  - heading "Edit Device (${name})" [ref=e5]
  - textbox "Name" [ref=e6]: ${name}
  - textbox "Address" [ref=e7]: ${address}
  - checkbox "Trusted"${states[0]} [ref=e8]
  - checkbox "Shared"${states[1]} [ref=e9]
  - button "Close" [ref=e10]
  - button "Save" [ref=e1]`)
  const chain = new PressChain()
  const press = (ref: string, reading: ReturnType<typeof readingOf>) =>
    chain.press(reading.elements.get(ref), reading)
  press('e3', page())
  press('e10', dialog('Laptop', '10.0.0.7', [' [checked]', '']))
  press('e3', page())
  press('e9', dialog('Phone', 'dynamic', ['', ' [checked]']))
  const now = dialog('Phone', 'dynamic', ['', ''])
  const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent: chain.unsent }
  const plain = describeStep(asked, now).filter(({ folds }) => !folds)
  expect(plain.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Page: Edit Device (Phone)',
    'No longer ticked: Shared',
  ])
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

it.each([
  ['Dark', 'Theme: Light (instead of Dark)'],
  ['Choose a theme', 'Theme: Light'],
  ['-- none --', 'Theme: Light'],
])('tells what the choice in a list takes the place of: %s', (first, told) => {
  const page = (chosen: string) =>
    readingOf(`- main [ref=e2]:
  - combobox "Theme" [ref=e3]:
${[first, 'Light'].map(name => `    - option "${name}"${name === chosen ? ' [selected]' : ''}`).join('\n')}
  - button "Save" [ref=e1]`)
  const [before, now] = [page(first), page('Light')]
  const chain = new PressChain()
  chain.press(before.elements.get('e3'), before)
  chain.enter([{ label: 'Theme', value: 'Light', ref: 'e3', before: '' }])
  chain.see(now)
  const pressed = now.elements.get('e1')
  const asked = { pressed, isPurchase: false, isKey: false, entries: chain.entries(), unsent: chain.unsent }
  expect(describeStep(asked, now).map(({ label, value }) => `${label}: ${value}`)).toEqual([told])
})

it('names what a form is about that only stands there, by the address of its page', () => {
  const form = `- main:
  - heading "Edit a mailbox"
  - generic:
    - generic:
      - text: Username
      - text: ann@choir.example
    - generic:
      - text: Quota
      - textbox: "200"
  - button "Save" [ref=e1]`
  const address = 'http://mail.example/edit?table=mailbox&edit=ann%40choir.example'
  const reading = { ...readingOf(form), address }
  const told = describeStep({ pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }, reading)
  expect(told[0]).toEqual({ label: 'Page', value: 'ann@choir.example » Edit a mailbox' })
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

it('tells what “Yes” answers, and not only the boxes beside it', () => {
  const page = `- generic:
  - text: Are you sure you want to delete the booking of Rose Lindt?
  - table:
    - row:
      - button "Yes" [ref=e1]
      - cell:
        - checkbox "for good"
  - button "No"`
  expect(read(page)).toEqual(['The page asks: Are you sure you want to delete the booking of Rose Lindt?'])
})

it('names a page by the heading below its first buttons, and no row that only lays out its fields', () => {
  const page = `- main:
  - button "Delete" [ref=e2]
  - heading "Booking 7" [level=3]
  - table:
    - row:
      - cell "from"
      - cell:
        - textbox: May 3
      - cell:
        - button "Change" [ref=e1]`
  expect(read(page)).toEqual(['Page: Booking 7', 'from: May 3'])
  const [first, last] = [' [ref=e2]', ' [ref=e1]']
  expect(read(page.replace(last, '').replace(first, last))).toContain('Page: Booking 7')
})

it('leaves out lists of which nothing is chosen, unless that was chosen just now', () => {
  const form = `- main:
  - text: "Surname:"
  - textbox [ref=e2]: Lindt
  - text: "Title:"
  - combobox [ref=e3]:
    - option "---" [selected]
    - option "Dr"
  - button "Add" [ref=e1]`
  const entry = (ref: string, value: string) => ({ ref, label: '', value })
  expect(read(form, { entries: [entry('e2', 'Lindt')] })).toEqual(['Surname: Lindt'])
  const cleared = [entry('e2', 'Lindt'), entry('e3', '---')]
  expect(read(form, { entries: cleared })).toEqual(['Surname: Lindt', 'Title: ---'])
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

it('calls a dialog by its heading without the button that closes it', () => {
  const dialog = `- dialog "Modal dialog":
  - heading "Close account Close":
    - text: Close account
    - button "Close"
  - textbox "To": Savings
  - textbox "Note": Moved
  - text: Every month
  - button "Go on" [ref=e1]`
  expect(read(dialog)).toEqual([
    'Page: Close account',
    'To: Savings',
    'Note: Moved',
    'The page says: Every month',
  ])
})

it('calls the account that a page shows by its name, without the sum beside it', () => {
  const accounts = ['Savings', 'HSBC'].map(
    (name, index) => `- link "${name} -467.45":
  - /url: /accounts/${index + 7}
  - text: ${name}
  - text: "-467.45"`,
  )
  const reading = readingOf(`${accounts.join('\n')}\n- text: HSBC\n- button "Close account" [ref=e1]`, {
    ...NO_FACTS,
    address: 'https://bank.example/accounts/8',
  })
  const pressed = reading.elements.get('e1')
  expect(describeStep({ pressed, isPurchase: false, isKey: false }, reading)).toContainEqual({
    label: 'Page',
    value: 'HSBC',
  })
})

it('names the selected row where each row is a table of its own', () => {
  const row = (name: string, looks = '') =>
    `- table${looks}:\n  - rowgroup:\n    - row:\n      - cell "${name}"`
  const rows = [row('Summer concert'), row('Dance evening', ' [looks-selected]')].join('\n')
  expect(read(`${rows}\n- button "Remove" [ref=e1]`)).toContain('Selected: Dance evening')
})

it('hides a password that its page has made up also where it shows that once more', () => {
  const account = `- form:
  - textbox "User name" [ref=e2]: kNrTsFq7
  - textbox "Password" [secret]: kNrTsFq7
  - generic:
    - text: "Generate password:"
    - generic:
      - button "Generate"
      - textbox: kNrTsFq7
  - button "Save" [ref=e1]`
  expect(read(account)).toEqual([
    'User name: kNrTsFq7',
    'Password: •••••• (8 characters, hidden)',
    'Generate password: •••••• (8 characters, hidden)',
  ])
})

it('tells no key that stands among the settings that are saved', () => {
  const settings = `- form "Settings":
  - textbox "Device name" [ref=e2]: attic
  - textbox "API Key" [ref=e3]: RTcWkq7ZxLr5jTNG
  - button "Save" [ref=e1]`
  const entry = { label: 'Device name', value: 'attic', ref: 'e2' }
  expect(read(settings, { entries: [entry] })).toEqual(['Device name: attic'])
})

it('tells a key that was made anew since its settings opened, and none of those that stay as they were', () => {
  const page = (key: string) =>
    readingOf(`- main [ref=e2]:
  - textbox "Device name" [ref=e3]: attic
  - textbox "API Key" [ref=e4]: ${key}
  - button "Generate" [ref=e5]
  - button "Save" [ref=e1]`)
  const [before, now] = [page('RTcWkq7ZxLr5jTNG'), page('hV2sPw8dYbM4nQzK')]
  const asked = { pressed: now.elements.get('e1'), isPurchase: false, isKey: false, unsent: [before] }
  const plain = describeStep(asked, now).filter(({ folds }) => !folds)
  expect(plain).toEqual([{ label: 'API Key', value: '•••••• (16 characters, hidden)' }])
})

it('tells of which part that folds within another a field or a box is', () => {
  const folder = (name: string, ref: number, box: string) => `
      - tab "${name}" [expanded]
      - tabpanel "${name}":
        - spinbutton "Conflicts" [ref=e${ref}]: "3"
        - checkbox "Paused"${box} [ref=e${ref + 1}]`
  const page = `- dialog "Advanced":
  - tablist:
    - tab "Folders" [expanded]
    - tabpanel "Folders":${folder('Fees', 2, ' [checked]')}${folder('Minutes', 4, '')}
  - button "Save" [ref=e1]`
  const entries = [{ label: 'Conflicts', value: '3', ref: 'e4' }]
  expect(read(page, { entries })).toEqual(expect.arrayContaining(['Minutes · Conflicts: 3']))
  expect(read(page)).toEqual(expect.arrayContaining(['Still ticked: Fees · Paused']))
})

it('says by what stands above a button like “Go” what it asks about', () => {
  const page = `- table:
  - row:
    - checkbox [checked] [form=1]
    - cell "trainee"
    - cell "localhost"
  - row:
    - checkbox [form=1]
    - cell "reception"
    - cell "localhost"
- generic:
  - generic:
    - img "Remove selected user accounts"
    - text: Remove selected user accounts
  - generic:
    - paragraph: Revoke all active privileges from the users and delete them afterwards.
    - checkbox "Drop the databases that have the same names as the users."
  - button "Go" [form=1] [ref=e2]`
  const chain = new PressChain()
  const before = readingOf(page)
  chain.press(before.elements.get('e2'), before)
  const dialog = `${page}
- dialog "Confirm" [ref=e6]:
  - text: Do you really want to revoke the selected user(s) ?
  - button "OK" [ref=e1]
  - button "Cancel"`
  const now = readingOf(dialog)
  const pressed = now.elements.get('e1')
  const asked = read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
  expect(asked.slice(0, 2)).toEqual([
    'Section: Remove selected user accounts',
    'Selected: trainee · localhost',
  ])
})

it('says by what stands above “Go” what a dialog is about that only tells what happens', () => {
  const page = `- generic:
  - img "Rename database to"
  - generic:
    - text: New database name
    - textbox "New database name": choir
  - button "Go" [ref=e2]`
  const chain = new PressChain()
  const before = readingOf(page)
  chain.press(before.elements.get('e2'), before)
  const dialog = `${page}
- dialog "Confirm" [ref=e6]:
  - text: CREATE DATABASE choir / DROP DATABASE singers
  - generic:
    - button "OK" [ref=e1]
    - button "Cancel"`
  const now = readingOf(dialog)
  const pressed = now.elements.get('e1')
  const told = read(dialog, { opening: pressed && chain.openingOf(pressed, now) })
  expect(told.filter(line => line.startsWith('Section'))).toEqual(['Section: Rename database to'])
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

it('says by what stands above the group of all fields what “Go” does below it', () => {
  const page = `- heading "Edit user 'trainee'" [level=2]
- generic:
  - group "Change password":
    - table:
      - row:
        - radio "No password" [form=1]
      - row:
        - radio "Password:" [checked] [form=1]
        - textbox "Enter:" [form=1] [ref=e2]: Holm
  - group:
    - button "Go" [form=1] [ref=e1]`
  const entries = [{ label: 'Enter:', value: 'Holm', ref: 'e2' }]
  expect(read(page, { entries })[0]).toBe('Section: Change password')
})

it('says by what stands above a form what “Go” does there, and tells what one looks for to replace it', () => {
  const page = `- heading "Table: members" [level=1]
- generic:
  - generic:
    - text: Find and replace
    - link:
      - /url: ./doc/html/faq.html
      - img "Documentation"
  - textbox "Find:" [form=1] [ref=e2]: Holm
  - textbox "Replace with:" [form=1] [ref=e3]: Holmes
  - button "Go" [form=1] [ref=e1]
- textbox "Number of columns" [form=2]: 4`
  const entries = [
    { label: 'Find:', value: 'Holm', ref: 'e2' },
    { label: 'Replace with:', value: 'Holmes', ref: 'e3' },
  ]
  expect(read(page, { entries })).toEqual(['Section: Find and replace', 'Find: Holm', 'Replace with: Holmes'])
})

it('tells all that was entered in an editor of code, though it shows only the lines in sight', () => {
  const page = `- textbox [code] [ref=e2]: update members
- button "Run it" [ref=e1]`
  const value = 'update members\nset balance = 0'
  expect(read(page, { entries: [{ label: '', value, ref: 'e2' }] })).toEqual([`Entered: ${value}`])
})

it('names the page of settings by its bar, without the buttons in that and though its menu has nameless buttons, too', () => {
  const page = `- generic:
  - generic:
    - button [ref=e8]
    - link "Devices" [url=/devices]
  - generic:
    - banner:
      - 'heading "Settings: bridge.0 v7RestartStop" [level=6]':
        - button [ref=e9]
        - text: "Settings:"
        - text: bridge.0
        - generic:
          - text: v7
          - button "Restart"
          - button "Stop"
    - spinbutton "Threshold": "200"
    - button "Save" [ref=e1]`
  expect(read(page).slice(0, 2)).toEqual(['Page: Settings: bridge.0', 'Threshold: 200'])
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

it('calls a field by the head right before it, also where tables lay out the page', () => {
  const told = read(`- table:
  - row:
    - columnheader "Billing address"
  - row:
    - cell:
      - radio [checked]
      - text: Company
      - radio
      - text: Person
  - row:
    - rowheader "Fee"
    - cell:
      - textbox: "45"
    - rowheader "Start"
    - cell:
      - textbox "mm-dd-yy": 01-10-2026
  - row:
    - cell:
      - table:
        - row:
          - columnheader "Documents"
          - columnheader "Size"
        - row:
          - cell
          - cell
- button "Save" [ref=e1]`)
  expect(told).toEqual(expect.arrayContaining(['Fee: 45', 'Start: 01-10-2026', 'Still ticked: Company']))
})

it('names the entry of a tree whose form a deletion stands below, where only that says what is open', () => {
  const page = (more = '') => `- tree:
  - treeitem "/home/ann/Uploads" [selected]
  - treeitem "/home/ann/Tax papers"
- generic:
  - textbox "Name": Uploads
  - button "Delete" [ref=e2]${more}`
  const before = readingOf(page())
  const now = readingOf(page('\n- dialog [ref=e3]:\n  - text: Delete?\n  - button "Go" [ref=e1]'))
  const chain = new PressChain()
  chain.press(before.elements.get('e2'), before)
  chain.see(now)
  const pressed = now.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, now)
  const details = describeStep({ pressed, isPurchase: false, isKey: false, opening }, now)
  expect(details.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Opened on: Uploads',
    'The page asks: Delete?',
  ])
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

it('tells of a thing that was there before only what is changed, and of a new one or a payment all that is filled in', () => {
  const form = (title: string, button: string) => `- main:
  - heading "${title}"
  - textbox "Payee" [ref=e2]: City Power
  - textbox "Sum": "84.20"
  - textbox "Note" [ref=e3]: December
  - checkbox "Every month" [checked]
  - text: Paid by Ann
  - button "${button}" [ref=e1]`
  const entries = [{ label: 'Note', value: 'December', ref: 'e3' }]
  const rest = ['Still ticked: Every month', 'Payee: City Power', 'Sum: 84.20', 'The page says: Paid by Ann']
  expect(read(form('City Power', 'Save'), { entries })).toEqual(['Page: City Power', 'Note: December'])
  // There may be several bills from there.
  const page = { ...readingOf(form('City Power', 'Save')), address: 'https://bills.example/bills/7' }
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries }
  expect(describeStep(asked, page)).toContainEqual({ label: 'Sum', value: '84.20', folds: true })
  for (const [title, button] of [
    ['New bill', 'Save'],
    ['City Power', 'Pay'],
  ] as const)
    expect(read(form(title, button), { entries })).toEqual(expect.arrayContaining(rest))
})

it('tells nothing untouched on one tab of a thing’s dialog of which only another one was changed', () => {
  const dialog = `- dialog [ref=e2]:
  - heading "Edit folder (Recipes)"
  - textbox "Folder label": Recipes
  - textbox "Rescan interval": "3600"
  - button "Save" [ref=e1]`
  const entries = [{ label: 'Shared with', value: 'Ben’s phone', ref: 'e3', around: ['e2'] }]
  expect(read(dialog, { entries })).toEqual([
    'Page: Edit folder (Recipes)',
    'Entered before: Shared with: Ben’s phone',
  ])
})

it('tells of a list whose rows can be written in only those that are changed', () => {
  const row = (name: string, fee: string, ref: string) => `  - row:
    - cell:
      - checkbox
    - cell "${name}"
    - cell "${name}@example.org"
    - cell:
      - textbox [form=0] [ref=${ref}]: "${fee}"`
  const names = ['Ann', 'Ben', 'Clara', 'Dora']
  const list = `- table:
  - row:
${['Select', 'Name', 'Email', 'Fee'].map(head => `    - columnheader "${head}"`).join('\n')}
${names.map((name, index) => row(name, '40.00', `e${index + 2}`)).join('\n')}
- button "Save" [form=0] [ref=e1]`
  const entries = [{ label: 'Fee', value: '40.00', ref: 'e3', before: '35.00' }]
  expect(read(list, { entries })).toEqual(['Ben: Fee: 40.00 (instead of 35.00)'])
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

it('keeps the name of a choice that is called “None”', () => {
  const rights = `- dialog "Rights of Ann":
  - textbox "Note": Until May
  - radio "None" [checked]
  - radio "Read"
  - button "Save" [ref=e1]`
  expect(read(rights)).toContain('Still ticked: None')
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

it('takes a single box and its name above a form for no head of the fields below', () => {
  const form = `- table:
  - row:
    - cell:
      - checkbox [ref=e3]
    - columnheader "All"
  - row:
    - rowheader "Customer"
    - cell:
      - textbox [ref=e2]: Tom Reede
- button "Post" [ref=e1]`
  expect(read(form)).toContain('Customer: Tom Reede')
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

it('tells of a card that is moved none of the others in its list', () => {
  const card = (name: string, ref: string) => `
      - generic [ref=${ref}]:
        - generic:
          - button
          - button
        - generic:
          - text: ${name}
          - text: "[${ref}]"`
  const list = (name: string, cards: readonly string[]) => `
  - generic:
    - generic:
      - button
      - heading "${name}"
    - generic:${cards.join('')}`
  const groups = list('Groups', [card('Family', 'e6'), card('Staff', 'e2')])
  const users = list('Users', [card('Ines', 'e1'), card('Piotr', 'e4'), card('Laundry', 'e5')])
  const reading = readingOf(`- generic:${groups}${users}`)
  const { elements } = reading
  const asked = { pressed: elements.get('e1'), onto: elements.get('e2'), isPurchase: false, isKey: false }
  expect(describeStep(asked, reading)).toEqual([
    { label: 'What is moved', value: 'Ines [e1]' },
    { label: 'Where to', value: 'Staff [e2]' },
  ])
})

it.each([
  ['above', 'tells none of', []],
  ['below', 'tells', ['Scene name: Film night']],
])('where “Create new scene” stands %s fields, %s them', (place, _, told) => {
  const [button, field] = [
    '- button "Create new scene" [ref=e1]',
    '- textbox "Scene name" [ref=e2]: Film night',
  ]
  const outline = place === 'above' ? [button, field] : [field, button]
  expect(read(outline.join('\n')).filter(line => line.startsWith('Scene name'))).toEqual(told)
})

it('names the entry of a menu that a page draws for a list, with a box in each and buttons in one', () => {
  const entry = (name: string) => `  - menuitem:
    - paragraph:
      - checkbox [checked]
      - text: ${name}`
  const list = `- menu:\n${entry('Bathroom on Sundays')}\n    - generic "Edit" [ref=e1]\n${entry('Awning')}`
  expect(read(list)).toContain('Which one: Bathroom on Sundays')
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

it('names the switch of one of two tiles by the tile, and not by the state that stands behind it', () => {
  const tile = (name: string, ref: string) => `- button "${name} Edit Delete FALSE" [ref=${ref}0]:
  - button "Edit" [ref=${ref}1]
  - generic "${name}" [ref=${ref}2]
  - generic [ref=${ref}3]:
    - button "Delete" [ref=${ref}4]
    - switch [ref=${ref}]
    - generic [ref=${ref}5]: "FALSE"`
  expect(read([tile('Reading lamp', 'e1'), tile('Sofa lamp', 'e2')].join('\n'))).toContain(
    'Which one: Reading lamp · FALSE',
  )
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
