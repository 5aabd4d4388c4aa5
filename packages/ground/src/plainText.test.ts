import { expect, it } from 'vitest'
import { plainLine, plainTarget } from './plainText.ts'

it('keeps the lines of a text and shows what stands far below them', () => {
  const shown = (value: string) => plainTarget({ kind: 'text', value }).value
  const script = 'def a():\r\n\tpass\n\n\ndef b():\n        pass\n'
  expect(shown(script)).toBe(script)
  expect(shown('a\u202Eb\u0007')).toBe('a\\u202Eb\\u0007')
  for (const gap of ['\n'.repeat(60), '\u00a0'.repeat(3_000), ' \n'.repeat(500_000)])
    expect(shown(`list${gap}remove`)).toBe(`list\n…[${gap.length} blanks]…\nremove`)
})

it('shows characters that nobody would see, but leaves names in every script as they are', () => {
  expect(plainLine('run\u200B.sh run\u200D.sh a\u{E0041}')).toBe('run\\u200B.sh run\\u200D.sh a\\u{E0041}')
  expect(plainLine('😀\uFE0F\u{E0141}')).toBe('😀\uFE0F\\u{E0141}')
  const names = '👩‍👩‍👧 ❤️‍🔥 1️⃣.png می‌خواهم.txt क्‍ष 9.41\u202FAM.png müller 東京\u3000.md'
  expect(plainLine(names)).toBe(names)
})
