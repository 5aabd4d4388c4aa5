import { expect, it } from 'vitest'
import { plainTarget } from './plainText.ts'

it('keeps the lines of a text and shows what stands far below them', () => {
  const shown = (value: string) => plainTarget({ kind: 'text', value }).value
  const script = 'def a():\r\n\tpass\n\n\ndef b():\n        pass\n'
  expect(shown(script)).toBe(script)
  expect(shown('a\u202Eb\u0007')).toBe('a\\u202Eb\\u0007')
  for (const gap of ['\n'.repeat(60), '\u00a0'.repeat(3_000), ' \n'.repeat(500_000)])
    expect(shown(`list${gap}remove`)).toBe(`list\n…[${gap.length} blanks]…\nremove`)
})
