import { expect, it } from 'vitest'
import { isHarmlessName } from './isHarmlessName.ts'
import { phrasesOf } from './phrases.ts'
import { SAMPLES } from './words/samples.ts'

const languages = Object.entries(SAMPLES)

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
  ['Choose and reserve', false],
  ['Select & book', false],
  ['Annehmen und anzeigen', false],
  ['Edit and notify customers', false],
  ['Anzeigen oder kündigen', false],
  ['Open en accepteer', false],
  ['Select date and time', true],
  ['Copy and paste', true],
  ['Add “Pay & play” to your cart', true],
  ['Add to cart and pay', false],
  ['Start my free trial, then 49 € a month until I cancel', false],
  ['Edit “Pay & remove the movers, then publish all of what they left behind”', true],
  ['“View”', false],
  ['Open the menu', true],
  ['Insert a new client', true],
  ['Insert the client', false],
  ['Write a new message', true],
  ['Open the door', false],
  ['Öffnen', true],
  ['Tür öffnen', false],
  ['10 per page', true],
  ['Seite 2 von 4', true],
  ['10:30 AM', true],
  ['10:30 – 11:00', true],
  ['Português (Brasil)', true],
  ['⋮', true],
  ['View details', true],
  ['Notifications 3', true],
  ['31', true],
  ['»', true],
  // It may vote, or run something.
  ['↑', false],
  ['▶', false],
  ['🗑', false],
  ['', false],
])('"%s": %s', (name, harmless) => {
  expect(isHarmlessName(name)).toBe(harmless)
})
