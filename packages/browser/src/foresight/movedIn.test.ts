import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { describeStep } from './describeStep.ts'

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
