import { expect, it } from 'vitest'
import { leadsToForm } from './leadsToForm.ts'

const url = 'https://inn.example/bookings.php?year=2027'
const PAGE = { kind: 'page', url, title: null, httpStatus: null } as const
const CONTEXT = { company: 1, language: 'en', client: 'b0c4' }
const call = (method: string, ...params: unknown[]) =>
  JSON.stringify({ method, params: [...params, CONTEXT], id: 7 })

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
  ['Modify Header', call('model.sale.sale.modify_header', [12]), true],
  ['Modify Header', call('wizard.sale.modify_header.execute', 13, {}, 'start'), true],
  ['Modify', call('wizard.sale.modify_header.execute', 13, { start: { party: 5 } }, 'modify'), false],
])('"%s" with %s only leads to a form: %s', (name, body, isSo) => {
  const request = { method: 'POST', url: 'https://inn.example/booking.php', kind: 'document', body }
  expect(leadsToForm(name, request, PAGE)).toBe(isSo)
})
