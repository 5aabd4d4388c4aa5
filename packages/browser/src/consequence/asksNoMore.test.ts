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

const RENT = '4 · 2026-044 · 310.00'
const MILK = '5 · 2026-045 · 1'
const INVOICES = { name: 'Delete', things: [], rows: [RENT, MILK], page: 'Table: invoices' }
const DELETION = 'DELETE FROM `invoices` WHERE `invoices`.`id` ='
const FOURTH = `${DELETION} 4;`

it.each([
  ['those rows', [FOURTH, `${DELETION} 5;`], true],
  ['another row', [FOURTH, `${DELETION} 6;`], false],
  ['the row whose number stands in another column', [FOURTH, `${DELETION} 1;`], false],
  ['the same row twice', [FOURTH, FOURTH], false],
  ['fewer rows', [FOURTH], false],
  ['more rows', [FOURTH, `${DELETION} 5;`, `${DELETION} 6;`], false],
  ['any row', [FOURTH, 'DELETE FROM `invoices` WHERE 1;'], false],
  ['one or any row', [FOURTH, `${DELETION} 5 OR 1 = 1;`], false],
  ['what a subquery finds', [FOURTH, `${DELETION} (SELECT 5);`], false],
  ['a table, too', [FOURTH, `${DELETION} 5; DROP TABLE members;`], false],
  ['a table in a line of its own', [FOURTH, `${DELETION} 5;`, 'DROP TABLE `members`;'], false],
  ['rows of another table', [FOURTH, 'DELETE FROM `members` WHERE `members`.`id` = 5;'], false],
  ['rows of another database', [FOURTH, 'DELETE FROM `old`.`invoices` WHERE `id` = 5;'], false],
  ['rows, and changes others', [FOURTH, `${DELETION} 5;`, 'UPDATE `invoices` SET `amount` = 1;'], false],
])('knows by its SQL whether a page asks to delete what it was told to: %s', (_, commands, isSame) => {
  const lines = ['Do you really want to execute the following query?', ...commands, 'Yes']
  expect(asksForSame(lines, INVOICES, [])).toBe(isSame)
})

it.each([
  ['Drop', 'DROP TABLE `keys`, `logs`;', true],
  ['Löschen', 'DROP TABLE `keys`, `logs`;', true],
  ['Empty', 'TRUNCATE `keys`, `logs`;', true],
  ['Empty', 'DROP TABLE `keys`, `logs`;', false],
  ['Check', 'DROP TABLE `keys`, `logs`;', false],
  ['Drop', 'DROP TABLE `keys`, `invoices`;', false],
  ['Drop', 'DROP TABLE `keys`, `logs`, `invoices`;', false],
])('takes no table away that the user didn’t mean by "%s": %s', (name, command, isSame) => {
  const tables = { name, things: [], rows: ['keys · 2 · InnoDB', 'logs · 1 · InnoDB'], page: 'harbour' }
  expect(asksForSame([command, 'Yes'], tables, [])).toBe(isSame)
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
