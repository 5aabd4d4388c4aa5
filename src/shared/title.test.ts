import { expect, test } from 'vitest'
import { cleanTitle, hasTestMarker } from './title.ts'

test.each([
  ['Sort the invoices', 'Sort the invoices'],
  ['Sort them\n\n[Earlier in this conversation]\nYou: hello', 'Sort them'],
  ['What is "[Earlier in this conversation]"?', 'What is "[Earlier in this conversation]"?'],
  ['Sort them [Earlier in this co', 'Sort them'],
  ['Sort them [', 'Sort them'],
  ['Explain a[E', 'Explain a[E'],
  ['Sort them [important]', 'Sort them [important]'],
  ['Sort them [test-steps:3:100]', 'Sort them'],
  ['Sort [test-script:ab_c==] them [test-steps:3', 'Sort them'],
  [' [test-steps:3:100] ', '[test-steps:3:100]'],
])('"%s" reads "%s"', (text, shown) => {
  expect(cleanTitle(text)).toBe(shown)
})

test('test markers are found anywhere, unfinished ones at the end', () => {
  expect(['a [test-steps:3:100] b', 'a [test-script', 'a [test-stepsx] b'].map(hasTestMarker)).toEqual([
    true,
    true,
    false,
  ])
})

test('long gaps and broken markers take no time', () => {
  const begun = process.cpuUsage()
  for (const text of [`a${' '.repeat(100_000)}b`, `${'[test-script'.repeat(10_000)}]`]) {
    expect(cleanTitle(text)).toBe(text)
  }
  expect(process.cpuUsage(begun).user / 1000).toBeLessThan(1_000)
})
