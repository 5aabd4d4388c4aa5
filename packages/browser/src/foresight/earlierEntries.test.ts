import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { earlierEntries, isFilledIn, withoutKeptBack, withSentShown } from './earlierEntries.ts'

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
