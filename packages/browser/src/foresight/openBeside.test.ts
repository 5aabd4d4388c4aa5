import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import { openBeside } from './openBeside.ts'

it.each([
  ['text: Hallway', 'Hallway'],
  ['button "Show":\n    - text: Hallway', ''],
  ['generic:\n    - text: Hallway\n    - list:\n      - listitem: All', ''],
])(
  'takes the only entry that stands there once more for the open one, and no button or head of a list: %s',
  (part, open) => {
    const entries = ['Hallway', 'Cellar'].map(name => `  - listitem:\n    - link:\n      - text: ${name}`)
    const page = `- list:\n${entries.join('\n')}\n- main:\n  - ${part}\n  - button "Save" [ref=e1]`
    const save = readingOf(page).elements.get('e1')
    expect(save && openBeside(save, '')).toBe(open)
  },
)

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

it('names an open mail also where only its folded text says the same', () => {
  const mail = `- main:
  - heading "Keys"
  - generic: Hello Anna, this is about Keys.
  - paragraph: Can you answer by Friday?
  - button "Delete" [ref=e1]`
  expect(read(mail)[0]).toBe('Page: Keys')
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
