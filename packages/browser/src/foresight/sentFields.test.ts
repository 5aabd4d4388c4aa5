import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { read } from '../testing/read.ts'
import { describePassword } from './describePassword.ts'
import { describeStep } from './describeStep.ts'
import type { AskedStep } from './Scene.ts'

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

it('tells of what has no name yet nothing that it would take the place of', () => {
  const form = `- main:
  - textbox "Column" [ref=e2]: age
  - combobox "Type" [ref=e3]: DATE
  - button "Save" [ref=e1]`
  const told = (before: string) =>
    read(form, {
      entries: [
        { label: 'Column', value: 'age', ref: 'e2', before },
        { label: 'Type', value: 'DATE', ref: 'e3', before: 'INT' },
      ],
    })
  expect(told('')).toEqual(['Column: age', 'Type: DATE'])
  expect(told('aeg')).toEqual(['Column: age (instead of aeg)', 'Type: DATE (instead of INT)'])
})

it.each([
  ['button "February, 2026"\n- generic: to\n- button "January, 2027"', 'February, 2026 to January, 2027'],
  ['button "Feb 2026 – Jan 2027"', 'Feb 2026 – Jan 2027'],
])('tells the time that a page shows things of where that is saved: %s', (buttons, span) => {
  const page = `- main:
  - generic:
    - generic:
      - button "Live"
      - generic:
        - ${buttons.replaceAll('\n', '\n        ')}
    - generic:
      - button "1 year"
      - button "All time"
    - button "Save widget" [ref=e1]
  - text: Net worth shows the balance of all accounts.`
  expect(read(page)).toContain(`Chosen: ${span}`)
  const rows = page.replace(/"(?=\n)/g, ' Paid"')
  expect(read(rows).join()).not.toContain('Chosen')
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

it('tells what stands in a field, which a key sends and a new text replaces', () => {
  const chat = `- generic:
  - textbox "Message" [ref=e1]: On my way`
  expect(read(chat, { isKey: true })).toEqual(['Message: On my way'])
  expect(read(chat)).toEqual(['Instead of: On my way'])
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

it.each([
  ['a new price without what is chosen in the fields beside it', 'Teapot', ['25 €']],
  ['of a new thing also the little that stands beside it', 'New teapot', ['25 €', 'Normal', 'Counted']],
])('tells %s', (_, title, shown) => {
  const reading = readingOf(`- main:
  - heading "${title}" [level=1]
  - combobox "Tax": Normal
  - generic:
    - spinbutton "Price" [ref=e2]: "25"
    - text: €
  - combobox "Stock": Counted
  - button "Save" [ref=e1]`)
  const entries = [{ label: 'Price', value: '25', ref: 'e2' }]
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false, entries }
  const told = describeStep(asked, reading).filter(({ folds }) => !folds)
  expect(told.map(({ value }) => value)).toEqual([title, ...shown])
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

it('sends nothing that stands in a page within the page with a button of its own', () => {
  const page = (button: string) => `- main:
  - heading "Songs" [level=1]
  - button "Pause" [ref=e1]
  - iframe:
    - text: "Limit:"
    - textbox "∞": "250"
    - ${button}`
  expect(read(page('button "Apply"')).join()).not.toContain('250')
  expect(read(page('text: Text of a mail'))).toContain('Limit: 250')
})
