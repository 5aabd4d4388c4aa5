import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { read } from '../testing/read.ts'
import { nameAmongAlike } from './alikeFields.ts'
import { describePassword } from './describePassword.ts'
import { describeStep } from './describeStep.ts'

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

it('takes what is written in the last field for no caption of the buttons below', () => {
  const account = `- generic:
  - heading "Create Account" [level=4]
  - generic:
    - textbox "User name": anna
    - textbox "Password" [secret]: •••••••••••
    - generic:
      - button "Back"
      - button "Continue" [ref=e1]`
  expect(read(account)).toEqual([
    'Page: Create Account',
    'User name: anna',
    'Password: •••••• (11 characters, hidden)',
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
