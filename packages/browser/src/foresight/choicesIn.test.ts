import { expect, it } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { browserDraft } from '../tools/browserTool.ts'
import { describeStep } from './describeStep.ts'
import type { AskedStep } from './Scene.ts'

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

it('tells no list of what else could be chosen', () => {
  const languages = Array.from({ length: 100 }, (_, index) => `    - option "Language ${index}"`).join('\n')
  const dialog = `- dialog "Translate the page?":\n  - generic:\n${languages}\n  - button "Publish" [ref=e1]`
  expect(read(dialog)).toEqual(['The page asks: Translate the page?'])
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

it('keeps the name of a choice that is called “None”', () => {
  const rights = `- dialog "Rights of Ann":
  - textbox "Note": Until May
  - radio "None" [checked]
  - radio "Read"
  - button "Save" [ref=e1]`
  expect(read(rights)).toContain('Still ticked: None')
})
