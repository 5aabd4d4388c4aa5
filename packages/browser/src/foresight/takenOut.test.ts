import { expect, it } from 'vitest'
import { type PageReading, readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import { sentBoxes } from './sentBoxes.ts'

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
