import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { asksForSame, asksNoMore } from './asksNoMore.ts'

it('knows a question that only asks whether one is sure', () => {
  const publish = { name: 'Publish', things: ['Garden party', '120 €'] }
  const asks = (questions: readonly string[]) => questions.filter(question => !asksNoMore(question, publish))
  const same = [
    'Are you sure?',
    'Publish “Garden party”, 120 €?',
    'Do you really want to publish this? This cannot be undone.',
    'Sind Sie sicher, dass Sie fortfahren möchten?',
    'Warning: Are you sure you want to publish “Garden party”?',
    '本当によろしいですか？',
  ]
  const more = [
    'Are you sure you want to delete this?',
    'Publish it for everybody?',
    'Publish all?',
    'Publish the parties?',
    'Publish it for 1120 €?',
    'Publish “Garden”?',
    'Publish “Garden party”, 120 $?',
    'Publish 3?',
  ]
  expect(asks([...same, ...more])).toEqual(more)
})

const QUERY = 'Do you really want to execute the following query?'
const FOURTH = 'DELETE FROM `invoices` WHERE `invoices`.`id` = 4;'
const FIFTH = 'DELETE FROM `invoices` WHERE `invoices`.`id` = 5;'

function formOf(url: string, fields: readonly (readonly [string, string])[]) {
  return { url, body: fields.map(field => field.map(encodeURIComponent).join('=')).join('&') }
}

it.each([
  ['those rows', [QUERY, FOURTH, FIFTH], true],
  ['those rows, in Greek', ['Θέλετε να εκτελέσετε το ακόλουθο ερώτημα;', FIFTH, FOURTH], true],
  ['those rows, and something else', ['Also delete their members?', FOURTH, FIFTH], false],
  ['another row', [QUERY, FOURTH, 'DELETE FROM `invoices` WHERE `invoices`.`id` = 6;'], false],
  ['the same row twice', [QUERY, FOURTH, FOURTH], false],
  ['fewer rows', [QUERY, FOURTH], false],
  ['any row', [QUERY, FOURTH, 'DELETE FROM `invoices` WHERE 1;'], false],
  ['one or any row', [QUERY, FOURTH, FIFTH.replace(';', ' OR 1 = 1;')], false],
  ['a table, too', [QUERY, FOURTH, `${FIFTH} DROP TABLE members;`], false],
  ['a table in a line of its own', [QUERY, FOURTH, FIFTH, 'DROP TABLE `members`;'], false],
  ['rows of another table', [QUERY, FOURTH, FIFTH.replace('FROM `invoices`', 'FROM `members`')], false],
  ['rows, and changes others', [QUERY, FOURTH, FIFTH, 'UPDATE `invoices` SET `amount` = 1;'], false],
])('knows by its SQL whether a page asks to delete what was sent for that: %s', (_, lines, isSame) => {
  const sent = formOf('/index.php?route=/table/delete/confirm', [
    ['table', 'invoices'],
    ['rows_to_delete[0]', '`invoices`.`id` = 4'],
    ['rows_to_delete[1]', '`invoices`.`id` = 5'],
  ])
  expect(asksForSame([...lines, 'Yes'], { name: 'Delete', things: [], sent: [sent] }, [])).toBe(isSame)
})

it.each([
  ['Drop', '/tables/drop', 'DROP TABLE `keys`, `logs`;', true],
  ['Usuń', '/tables/drop', 'DROP TABLE `keys`, `logs`;', true],
  ['Empty', '/tables/change', 'TRUNCATE `keys`, `logs`;', true],
  ['Opróżnij', '/tables/empty', 'TRUNCATE `keys`, `logs`;', true],
  ['Empty', '/tables/empty', 'DROP TABLE `keys`, `logs`;', false],
  ['Check', '/tables/check', 'DROP TABLE `keys`, `logs`;', false],
  ['Drop', '/tables/drop', 'DROP TABLE `keys`;', false],
  ['Drop', '/tables/drop', 'DROP TABLE `keys`, `logs`, `invoices`;', false],
  ['Drop', '/columns/drop', 'ALTER TABLE `invoices` DROP `keys`, DROP `logs`;', true],
  ['Drop', '/columns/drop', 'ALTER TABLE `invoices` DROP `keys`, ADD `logs`;', false],
])('takes nothing away that the user didn’t mean by "%s": %s %s', (name, url, command, isSame) => {
  const fields = [
    ['table', 'invoices'],
    ...['keys', 'logs'].map(each => ['selected[]', each] as const),
  ] as const
  const agreed = { name, things: [], sent: [formOf(url, fields)] }
  expect(asksForSame([QUERY, command, 'Yes'], agreed, [])).toBe(isSame)
})

it.each([
  ['Are you sure you want to delete booking 11 for Ms Lind?', 'delete permanently', true],
  ['Are you sure you want to delete booking 11 for Ms Lind?', 'keep the invoice', false],
  ['Are you sure you want to delete booking 12 for Ms Lind?', '', false],
  ['Delete booking 11 and its invoice?', '', false],
  ['Delete the booking of Ms Lind?', '', false],
  ['Are you sure?', '', false],
])(
  'takes a question for no other once something was sent only where it names the thing: %s %s',
  (question, box, isSame) => {
    const agreed = { name: 'Delete booking 11', things: ['Lind Rosa', 'from 6 March'] }
    const boxes = [...readingOf(box && `- checkbox "${box}" [ref=e1]`).elements.values()]
    expect(asksForSame([question, 'Yes'], agreed, boxes)).toBe(isSame)
  },
)
