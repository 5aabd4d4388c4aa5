import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { PressChain } from '../session/PressChain.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { read } from '../testing/read.ts'
import { describeStep } from './describeStep.ts'
import { earlierEntries, isFilledIn } from './earlierEntries.ts'
import { withoutKeptBack } from './withoutKeptBack.ts'
import { withSentShown } from './withSentShown.ts'

it('folds what still stands in another field, and not what the page has made a tag of', () => {
  const toldWith = (text: string) => {
    const reading = readingOf(`- textbox "Tag" [ref=e1]: ${text}`)
    return earlierEntries([{ label: 'Tag', value: 'Alto', ref: 'e1' }], reading, [])
  }
  expect(toldWith('Alto')).toMatchObject([{ value: 'Tag: Alto', folds: true }])
  expect(toldWith('""')).toEqual([{ label: 'Entered before', value: 'Tag: Alto' }])
})

it('tells what an entry on another tab takes the place of, but no hint', () => {
  const entry = (label: string, before: string) => ({ label, value: 'All data', ref: label, before })
  const entries = [entry('Compression', 'Metadata'), entry('Folder', 'Choose…')]
  expect(earlierEntries(entries, { elements: new Map() }, [])).toMatchObject([
    { value: 'Compression: All data (instead of Metadata)\nFolder: All data' },
  ])
})

it('folds what was entered in a part of the page that has nothing to do with the button', () => {
  const entries = [{ label: 'Lines', value: 'thin', ref: 'e1' }]
  const page = { elements: new Map() }
  expect(earlierEntries(entries, page, [], { isOfOther: () => true })).toMatchObject([{ folds: true }])
})

it('folds a tick that was refused in a form which has closed since, and that no request tells', () => {
  const box = readingOf('- checkbox "Tom’s tablet" [checked] [ref=e1]').elements.get('e1')
  const entry = { label: '', value: '', ref: 'e1', answer: 'no' as const, ...(box && { box }) }
  const card = earlierEntries([entry], { elements: new Map() }, [])
  expect(card).toMatchObject([{ value: 'Still ticked: Tom’s tablet', folds: true }])
  const request = { method: 'PUT', url: 'http://site.example/settings', kind: 'fetch', body: 'rate=250' }
  expect(withoutKeptBack(card, [entry], [request])).toEqual(card)
  expect(withoutKeptBack(card, [entry], [{ ...request, body: '' }])).toEqual([])
})

it('tells no box that was ticked to select its row, once the row is told', () => {
  const row = (name: string) =>
    `- row:\n  - checkbox "Select ${name}" [checked] [ref=e${name.length}]\n  - cell "${name}"`
  const { elements } = readingOf([row('Ben'), row('Clara')].join('\n'))
  const ticked = [...elements.values()].map(box => ({ label: 'Select', value: '', ref: box.ref, box }))
  const told = [{ label: 'Selected', value: 'Ben' }]
  expect(earlierEntries(ticked, { elements: new Map() }, told)).toMatchObject([
    { value: 'Still ticked: Select Clara' },
  ])
})

it('knows a row that was selected in the fields of the form that it was turned into', () => {
  const row = '- row:\n  - checkbox [checked] [ref=e1]\n  - cell "3"\n  - cell "R-313"\n  - cell "412.80"'
  const box = readingOf(row).elements.get('e1')
  const entry = { label: '', value: '', ref: 'e1', ...(box && { box }) }
  const isIn = (...values: readonly string[]) =>
    isFilledIn(
      entry,
      values.map(value => ({ label: '', value })),
    )
  expect([isIn('3', 'R-313', '450 (instead of 412.80)'), isIn('R-313'), isIn()]).toEqual([true, false, false])
})

it.each([
  ['leaves out', 'note=Call', 'Town: Graz'],
  ['tells', 'credit=5000&note=Call', 'Mia · Credit: 5000\nTown: Graz'],
])('%s what was refused on another tab by what the page sends now', (_, body, value) => {
  const entries = [
    { label: 'Credit', value: '5000', ref: 'e1', answer: 'no' as const, refusedAt: 'POST /save' },
    // The card calls it by what stands around its field.
    { label: '', value: '64.90', before: '59.90', ref: 'e3', answer: 'no' as const, refusedAt: 'POST /save' },
    // Its site may write it down in another way.
    { label: 'Town', value: 'Graz', ref: 'e2' },
  ]
  const note = { label: 'Note', value: 'Call' }
  const told = 'Mia · Credit: 5000\nMia · Sum: 64.90 (instead of 59.90)\nTown: Graz'
  const card = [{ label: 'Entered before', value: told }, note]
  const request = { method: 'POST', url: 'http://site.example/save', kind: 'fetch', body }
  expect(withoutKeptBack(card, entries, [request])).toEqual([{ label: 'Entered before', value }, note])
})

it.each([
  ['shows', 'takes the place of the old value', '["set",{"lamp":{"level":5},"at":"30 10 * * 5"}]', false],
  ['folds', 'may stand there by chance', '["set",{"lamp":{"level":10},"page":5}]', true],
  ['folds', 'stays behind', 'level=10&at=5 10', true],
])('%s what was entered in another part of the page and %s', (_, __, body, folds) => {
  const entries = [{ label: 'Setpoint', value: '5', before: '10', ref: 'e1' }]
  const [entered, name] = [
    { label: 'Entered before', value: 'Sofa · Setpoint: 5 (instead of 10)' },
    { label: 'Scene name', value: 'Film night', folds: true as const },
  ]
  const request = { method: 'POST', url: 'http://site.example/save', kind: 'fetch', body }
  const card = withSentShown([name, { ...entered, folds: true }], entries, [request])
  expect(card).toEqual(folds ? [name, { ...entered, folds }] : [entered, name])
})

it.each([
  ['shows', 'has the old thing deleted first', '["delete","scene.0.film_night"]', true, false],
  ['folds', 'sends its own form alone', '{"name":"Film night, late"}', true, true],
  ['folds', 'is no “Save”', '["delete","scene.0.film_night"]', false, true],
])('%s what was entered in another part of the page where a button %s', (_, __, body, isSaving, folds) => {
  const entries = [
    { label: 'Setpoint', value: '65', before: '80', ref: 'e1' },
    { label: '', value: 'FALSE', ref: 'e3', isChoice: true as const },
    { label: 'ID', value: 'sofa', ref: 'e2', isForView: true as const },
  ]
  const name = { label: 'Scene name', value: 'Film night, late' }
  const set = 'Sofa · Setpoint: 65 (instead of 80)\nLamp · Setpoint: FALSE'
  const sought = 'ID: sofa'
  const entered = { label: 'Entered before', value: `${set}\n${sought}`, folds: true as const }
  const request = { method: 'POST', url: 'http://site.example/save', kind: 'fetch', body }
  expect(withSentShown([name, entered], entries, [request], isSaving)).toEqual(
    folds ? [name, entered] : [name, { label: 'Entered before', value: set }, { ...entered, value: sought }],
  )
})

it('tells once what was refused and entered anew', () => {
  const note = { label: 'Note', value: 'Pots', ref: 'e1' }
  const entries = [
    { ...note, answer: 'no' as const, refusedAt: 'POST /save' },
    { ...note, ref: 'e2' },
  ]
  expect(earlierEntries(entries, { elements: new Map() }, [])).toEqual([
    { label: 'Entered before', value: 'Note: Pots' },
  ])
})

it.each([
  ['shows', 'hall.front.door', '', false],
  ['shows', 'hall.front.door', ' (instead of FALSE)', false],
  ['folds', 'hall.back.door', '', true],
])('%s a short text by whether the request names its thing: %s%s', (_, thing, before, folds) => {
  const entries = [
    { label: 'Setpoint', value: 'TRUE', ref: 'e1' },
    { label: 'Note', value: 'Lock after the last guest', ref: 'e2' },
  ]
  const note = { label: 'Entered before', value: 'Note: Lock after the last guest' }
  const value = `${thing} · Setpoint: TRUE${before}`
  const body = '["set",{"id":"hall.front.door","to":true,"note":"Lock after the last guest"}]'
  const request = { method: 'POST', url: 'http://site.example/save', kind: 'fetch', body }
  const card = withSentShown([note, { label: 'Entered before', value, folds: true }], entries, [request])
  expect(card).toEqual(
    folds
      ? [note, { label: 'Entered before', value, folds }]
      : [{ ...note, value: `${note.value}\n${value}` }],
  )
})

it('names what was typed on another tab of a dialog also where its title follows that', () => {
  const dialog = `- dialog:
  - heading "Edit device (Anna’s new phone)"
  - checkbox "Introducer" [ref=e2]
  - button "Save" [ref=e1]`
  const entries = [{ label: 'Device name', value: 'Anna’s new phone', ref: 'e3' }]
  expect(read(dialog, { entries })).toContain('Entered before: Device name: Anna’s new phone')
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

it('folds what was refused in a row that is empty since when something is done to selected rows', () => {
  const page = readingOf(`- generic:
  - button "Delete" [ref=e1]
- table:
  - row [ref=e2]:
    - checkbox [checked] [ref=e3]
    - cell "City Power"
    - cell "88.58"
  - row [ref=e4]:
    - checkbox [ref=e5]
    - cell "Oak School"
    - cell "80.58"`)
  const note = { label: 'Notes', value: 'Pears', ref: 'e9', answer: 'no', refusedAt: 'POST /' } as const
  const asked = { pressed: page.elements.get('e1'), isPurchase: false, isKey: false, entries: [note] }
  const told = describeStep(asked, page)
  expect(told).toContainEqual({ label: 'Selected', value: 'City Power · 88.58' })
  expect(told).toContainEqual({ label: 'Entered before', value: 'Notes: Pears', folds: true })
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

it.each([
  ['folds what was chosen on a page that a link has led away from', 'link', true],
  ['tells what was chosen before a button showed the next part', 'button', undefined],
])('%s', (_, role, folds) => {
  const list = readingOf(`- main [ref=e2]:\n  - combobox "Rows" [ref=e3]: "50"\n  - ${role} "Edit" [ref=e4]`)
  const form = readingOf('- main [ref=e5]:\n  - textbox "Phone" [ref=e6]: "555"\n  - button "Go" [ref=e1]')
  const chain = new PressChain()
  chain.see(list)
  chain.enter([{ label: 'Rows', value: '50', ref: 'e3', before: '25' }])
  chain.press(list.elements.get('e4'), list)
  chain.see(form)
  const pressed = form.elements.get('e1')
  const opening = pressed && chain.openingOf(pressed, form)
  const entries = chain.entries()
  const told = describeStep({ pressed, isPurchase: false, isKey: false, opening, entries }, form)
  expect(told.find(({ label }) => label === 'Entered before')?.folds).toBe(folds)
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

it('tells all that was entered in an editor of code, though it shows only the lines in sight', () => {
  const page = `- textbox [code] [ref=e2]: update members
- button "Run it" [ref=e1]`
  const value = 'update members\nset balance = 0'
  expect(read(page, { entries: [{ label: '', value, ref: 'e2' }] })).toEqual([`Entered: ${value}`])
})
