import { expect, it } from 'vitest'
import { BUTTON_LABELS } from '../testing/buttonLabels.ts'
import { isHarmlessName } from './isHarmlessName.ts'
import { phrasesOf } from './phrases.ts'

const languages = Object.entries(BUTTON_LABELS)

it.each(languages)('lets no button with a consequence run in %s', (_, { consequences }) => {
  expect(phrasesOf(consequences).filter(isHarmlessName)).toEqual([])
})

it('knows most of the harmless buttons in every language', () => {
  const shares = languages.map(([language, { harmless }]) => {
    const names = phrasesOf(harmless)
    return [language, names.filter(isHarmlessName).length / names.length] as const
  })
  expect(shares.filter(([, share]) => share < 0.4)).toEqual([])
  expect(shares.reduce((sum, [, share]) => sum + share, 0) / shares.length).toBeGreaterThan(0.6)
})

it.each([
  ['View & buy', false],
  ['View details', true],
  ['Notifications 3', true],
  ['31', true],
  ['»', true],
  ['🗑', false],
  ['', false],
  ['Anna Meier Today 9:41 Shall we meet at the lake on Sunday?', true],
  ['Anna Meier Today 9:41 Click here to delete all of your old mails', false],
])('"%s": %s', (name, harmless) => {
  expect(isHarmlessName(name)).toBe(harmless)
})
