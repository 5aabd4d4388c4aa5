import { expect, test } from 'vitest'
import { tryPattern } from './tryPattern.ts'

const TEXT = 'Some words of a long sentence that has no colon at its end\n'.repeat(3)

test('a regular expression that never ends is refused in time, and others may be used', async () => {
  const trial = { caseSensitive: false, text: TEXT }
  await expect(tryPattern({ ...trial, pattern: '(\\w+\\s*)+:' })).rejects.toThrow('takes too long')
  await tryPattern({ ...trial, pattern: '\\w*' })
})
