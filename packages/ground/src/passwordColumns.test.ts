import { expect, it } from 'vitest'
import { lastTableRow, withoutPasswordColumns } from './passwordColumns.ts'

const heading = 'name,note,password,mail\n'
const table = `${heading}Shop,"a ""b"",\nc,d,e",sun,ana\r\n"Bank","""",moon,\n,,"x\n""y""",\nInn,f,star,g\n`
const hidden = (text: string) => withoutPasswordColumns(text, '…')

it('hides the same from every row on as in the whole table', () => {
  for (let place = 1; place <= table.length; place++) {
    const row = lastTableRow(table, table.slice(0, place)) ?? Number.NaN
    expect(row).toBeLessThanOrEqual(place)
    const top = row && heading.length
    const rest = hidden(heading.slice(0, top) + table.slice(row)).slice(top)
    expect(hidden(table).endsWith(rest), `${place}: ${rest}`).toBe(true)
    expect(rest).not.toMatch(/sun|moon|star|y/)
  }
})

it('finds no row after the table, and none in other texts', () => {
  expect(lastTableRow(table, `${table}\nThe end, and more`)).toBeUndefined()
  expect(lastTableRow('name,note\na,b', 'name,note\na,b')).toBeUndefined()
})
