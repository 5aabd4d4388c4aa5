import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'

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

it.each([
  ['Group 1', '', ['Name: Neighbours', 'Which one: a new one · Groups']],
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
    const list = `- button "${name}" [ref=e1]\n- heading "Groups"\n- text: Family`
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

it('tells what a list showed before, unless that only says what its commands are for', () => {
  const list = (options: readonly string[]) => `- heading "Office printer"
- combobox [ref=e1]:
${options.map((option, at) => `  - option "${option}"${at === 0 ? ' [selected]' : ''}`).join('\n')}`
  const commands = ['Maintenance', 'Pause Printer', 'Cancel All Jobs', 'Move All Jobs', 'Reject Jobs']
  expect(read(list(commands)).join()).not.toContain('Instead of')
  expect(read(list(['Idle', 'Busy', 'Off']))).toContain('Instead of: Idle')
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

it('tells of an option nothing that was typed to find it', () => {
  const row = `- generic [ref=e2]:
  - gridcell "3 May"
  - combobox [expanded] [ref=e3]:
    - textbox "Payee" [active] [ref=e4]: Tool
  - text: "88.58"
- option "Toolhouse" [ref=e1]`
  const entries = [{ label: 'Payee', value: 'Tool', ref: 'e4', before: 'City Power' }]
  const told = read(row, { entries })
  expect(told).toContain('Instead of: City Power')
  expect(told.join()).not.toContain('Tool ')
})
