import { expect, it } from 'vitest'
import { classifyActivation } from '../consequence/classifyActivation.ts'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import type { AskedStep } from './Scene.ts'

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

it('calls a field by what alone stands below it, where nothing else names it', () => {
  const settings = `- main:
  - generic:
    - generic:
      - generic:
        - combobox: All addresses
        - textbox [aria-hidden]: 0.0.0.0
      - paragraph: Bound address
    - generic:
      - spinbutton [number]: 8199
      - paragraph: Port
  - button "Save" [ref=e1]`
  const card = read(settings)
  expect(card).toContain('Bound address: All addresses')
  expect(card).toContain('Port: 8199')
})

it('calls no field by what it only shows because another one holds it', () => {
  const device = `- dialog "Edit device":
  - generic:
    - text: Name
    - textbox: Oven lamp
  - generic:
    - text: Spoken name
    - textbox "Oven lamp": Stove light
  - button "Save" [ref=e1]`
  expect(read(device)).toContain('Spoken name: Stove light')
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
  expect(read(mail)).toEqual(expect.arrayContaining(['Text: Dear Yusuf', 'Chosen: Sent']))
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
