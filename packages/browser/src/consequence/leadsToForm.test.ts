import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { leadsToForm } from './leadsToForm.ts'

const url = 'https://inn.example/bookings.php?year=2027'
const PAGE = { kind: 'page', url, title: null, httpStatus: null } as const

it.each([
  { body: 'id_booking=7', kind: 'fetch' },
  { body: 'id_booking=7', rest: '&paid=all' },
  { body: '--7f\r\nContent-Disposition: form-data; name="photo"; filename="a.png"\r\n\r\nPNG\r\n--7f--' },
])('takes nothing for a mere question that code sends, or that can be read only in part: %j', sent => {
  const request = { method: 'POST', url, kind: 'document', ...sent }
  expect(leadsToForm('Replace', request, PAGE)).toBe(false)
})

it('asks before it saves that a text was taken out of a field', () => {
  const request = { method: 'POST', url, kind: 'document', body: 'id_booking=7&note=' }
  expect(leadsToForm('Modify', request, { ...PAGE, isWrittenOn: true })).toBe(false)
})

it.each([
  ['Modify bookings as a group', 'year=2027&from=list.php%3Ftype%3Dall&id_booking=1,2,3', true],
  ['Change client', 'year=2027&id_booking=7&change_client=yes', true],
  ['Gast ändern', 'year=2027&id_booking=7', true],
  ['Change', 'year=2027&id_booking=7&paid=all', false],
  ['Change status', 'id_booking=7&state=3', false],
  ['Modify', 'id_booking=7&action=cancel', false],
  ['Change and send', 'id_booking=7', false],
  ['Delete booking', 'id_booking=7', false],
  ['Copy booking', 'id_booking=7', false],
])('"%s" with %s only leads to a form: %s', (name, body, isSo) => {
  const request = { method: 'POST', url: 'https://inn.example/booking.php', kind: 'document', body }
  expect(leadsToForm(name, request, PAGE)).toBe(isSo)
})

it.each([
  ['book', 'year=2028&session=', true],
  ['book', 'year=2028&room=3', false],
  ['book', 'year=2029&session=', false],
  ['delete', 'year=2028&session=', false],
])('opens the form at "%s" with %s, on a page whose links are all for 2028: %s', (file, body, isSo) => {
  const links = ['rooms', 'prices', 'guests'].map(
    (name, index) => `- link "${name}" [ref=e${index}]:\n  - /url: /list.php?kind=${name}&year=2028`,
  )
  const request = { method: 'POST', url: `https://inn.example/${file}.php`, kind: 'document', body }
  expect(leadsToForm('New booking', request, { ...PAGE, reading: readingOf(links.join('\n')) })).toBe(isSo)
})
