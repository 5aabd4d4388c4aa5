import { expect, test } from 'vitest'
import { changedLines, signsIn, textChanges } from './textChanges.ts'

/** Puts the changes into a text as an editor would. */
function applied(old: string, wanted: string): string {
  const edges = signsIn(old).flatMap(({ sign, at }) => [at, at + sign.length])
  const place = (edge: number) => edges[edge] ?? Number.NaN
  return textChanges(old, wanted)
    .toReversed()
    .reduce(
      (text, { start, end, entry }) => text.slice(0, place(start)) + entry + text.slice(place(end)),
      old,
    )
}

const DRAFT = 'Dear Ben,\nthe train leaves at 8:40. Bring:\nsandwiches\na towel\nStill to add: the price.'

test.each([
  ['Dear Ben,\nthe train leaves at 8:40. Bring:\nsandwiches\na towel\nThe ticket costs 12 euro.', 1],
  ['Hi Ben,\nthe train leaves at 9:40. Bring:\nsandwiches\na towel\nStill to add: the price.', 2],
  ['Dear Ben,\nthe train leaves at 8:40. Bring:\na towel\na book\na hat\nStill to add: the prices.', 2],
  ['Look 👍🏽\nDear Ben,\nthe train leaves at 8:40. Bring:\nsandwiches\na towel', 2],
  ['sandwiches', 2],
  ['Something else', 1],
  ['', 1],
])('changes as little of a text as it can, to %j', (wanted, count) => {
  expect(applied(DRAFT, wanted)).toBe(wanted)
  expect(textChanges(DRAFT, wanted)).toHaveLength(count)
})

test('parts what it adds as the text is parted', () => {
  const old = 'Dear Ben,\n\nthe train leaves at 8:40.'
  expect(applied(old, `${old}\n\nSee you!\nAna`)).toBe(`${old}\n\nSee you!\nAna`)
  expect(textChanges(DRAFT, `${DRAFT}\n\nSee you!`)).toMatchObject([{ entry: '\nSee you!' }])
  expect(textChanges('', 'Hi!\n\nAna')).toMatchObject([{ entry: 'Hi!\n\nAna' }])
})

test('tells which lines differ', () => {
  expect(changedLines(DRAFT, `${DRAFT.replace('8:40', '9:40')}\nBen`)).toEqual({
    gone: ['the train leaves at 8:40. Bring:'],
    added: ['the train leaves at 9:40. Bring:', 'Ben'],
  })
})

test('changes whole signs, and nothing where only blanks differ', () => {
  expect(applied('Well 😀 done', 'Well 😁 done')).toBe('Well 😁 done')
  expect(textChanges('Well 😀 done', 'Well 😁 done')).toMatchObject([{ entry: ' 😁 ' }])
  expect(textChanges(DRAFT, DRAFT.replaceAll('\n', '\n\n'))).toEqual([])
})
