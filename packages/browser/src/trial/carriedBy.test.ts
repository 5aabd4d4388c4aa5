import { expect, test } from 'vitest'
import { carriedBy, namesEntry } from './carriedBy.ts'

test('finds a long text again that only lost its end', () => {
  const before = Array.from({ length: 10_000 }, (_, index) => `word${index}`).join(' ')
  const value = before.slice(0, before.lastIndexOf(' '))
  const entry = { label: 'Page', value, ref: 'e1', before }
  const sending = (body: string) => ({ method: 'POST', url: 'https://a.example/save', kind: 'xhr', body })
  expect(carriedBy(sending(JSON.stringify({ page: value })), [entry])).toEqual([entry])
  expect(carriedBy(sending(JSON.stringify({ page: value.slice(9) })), [entry])).toEqual([])
})

test('knows a number that might stand anywhere by the name of its field', () => {
  const entry = { label: 'Quantity:', value: '21', ref: 'e1' }
  const sending = (line: unknown) => {
    return { method: 'POST', url: 'https://a.example/', kind: 'xhr', body: JSON.stringify({ id: 21, line }) }
  }
  expect([{ quantity: 21 }, { quantity: 210 }].map(line => namesEntry(sending(line), entry))).toEqual([
    true,
    false,
  ])
})

test('takes a text that was refused and is typed again in part for the new one, unless more of it is sent', () => {
  const [begin, end] = ['The key lies under the stone', ', and the alarm is off until Friday']
  const refused = { label: 'Note', value: begin + end, ref: 'e1', answer: 'no' } as const
  const anew = { label: 'Note', value: begin, ref: 'e1' }
  const sending = (body: string) => ({ method: 'POST', url: 'https://a.example/save', kind: 'xhr', body })
  expect(carriedBy(sending(begin), [refused, anew])).toEqual([anew])
  expect(carriedBy(sending(begin + end), [refused, anew])).toEqual([refused, anew])
})

test('takes no text for one that only begins alike', () => {
  const entry = { label: 'Folder Label', value: 'Tax 2023 (final)', ref: 'e1' }
  const sending = (label: string) => {
    const body = JSON.stringify({ label, filesystemType: 'basic' })
    return { method: 'PUT', url: 'https://a.example/folders', kind: 'xhr', body }
  }
  expect(['Tax 2023', 'Tax 2023 (final)'].map(label => carriedBy(sending(label), [entry]).length)).toEqual([
    0, 1,
  ])
})

test('takes no name of what is open for a new one that begins alike', () => {
  const address = 'https://a.example/settings?db=orchestra_test'
  const entry = { label: 'New name', value: 'orchestra_2027', ref: 'e1', address }
  const carries = (db: string) =>
    carriedBy({ method: 'POST', url: 'https://a.example/menu', kind: 'xhr', body: `db=${db}` }, [entry])
      .length
  expect(['orchestra', 'orchestra_test', 'orchestra_2027'].map(carries)).toEqual([0, 0, 1])
})

test('takes the number of a site in a home network for no entry', () => {
  const entry = { label: 'Quantity', value: '1', ref: 'e1' }
  const carries = (url: string) =>
    carriedBy({ method: 'GET', url, kind: 'xhr', body: '' }, [entry]).length > 0
  expect([
    carries('http://192.168.1.7:8080/texts/fr.json'),
    carries('http://nas.local:1/texts/fr.json'),
    carries('http://192.168.1.7:8080/?quantity=1'),
    carries('http://nas.local/rows/1'),
  ]).toEqual([false, false, true, true])
})
