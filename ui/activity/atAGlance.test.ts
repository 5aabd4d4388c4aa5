import { expect, it } from 'vitest'
import { atAGlance } from './atAGlance.ts'

const lines = (count: number) => Array.from({ length: count }, (_, index) => `Line ${index}`).join('\n')

it('shows five lines at once, and all that was entered', () => {
  const entered = { label: 'Text', value: lines(3) }
  const said = { label: 'The page says', value: lines(6), folds: true } as const
  const more = { label: 'Template', value: 'Plain', folds: true } as const
  expect(atAGlance([entered, { ...said, value: lines(2) }]).missing).toBe(0)
  expect(atAGlance([entered, said, more])).toEqual({
    shown: [entered, { ...said, value: lines(2) }],
    missing: 5,
  })
  const long = { ...entered, value: lines(40) }
  expect(atAGlance([long, said])).toEqual({ shown: [long], missing: 6 })
  expect(atAGlance([{ ...said, value: 'word '.repeat(200) }, more])).toEqual({ shown: [more], missing: 15 })
})
