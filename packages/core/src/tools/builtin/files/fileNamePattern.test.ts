import { expect, it } from 'vitest'
import { globToFilenameRegExp } from './fileNamePattern.ts'

it.each<[string, string, boolean]>([
  ['*.md', 'README.MD', true],
  ['*.md', 'a.md.txt', false],
  ['report-??.csv', 'Report-07.csv', true],
  ['report-??.csv', 'report-7.csv', false],
  ['*a*b*', 'xxaxxbxx', true],
  ['*a*b*', 'ba', false],
  ['a*a', 'a', false],
  ['*ab*ab', 'abab', true],
  ['*ab*ab', 'aab', false],
  ['**', '', true],
  ['**/*.md', 'README.MD', true],
  ['**/**/a.md', 'b.md', false],
  ['a/**/b', 'b', false],
  ['?*?b', 'aab', true],
  ['?*?b', 'ab', false],
  ['a+(1)[x].t\\t', 'A+(1)[x].t\\t', true],
  ['a.c', 'abc', false],
  ['a*c', 'a\\c', false],
  ['?.txt', '😀.txt', true],
])('%s and %s: %s', (pattern, name, matches) => {
  expect(globToFilenameRegExp(pattern).test(name)).toBe(matches)
})

it('answers at once, whatever the pattern is', () => {
  expect(globToFilenameRegExp(`${'*a'.repeat(120)}*b`).test('a'.repeat(250))).toBe(false)
  expect(globToFilenameRegExp(`${'*?'.repeat(120)}*b`).test('a'.repeat(250))).toBe(false)
  const pattern = globToFilenameRegExp(`*${'?'.repeat(100)}e`)
  const name = 'é'.repeat(127)
  const begun = process.cpuUsage()
  for (let time = 0; time < 1_000_000; time++) pattern.test(name)
  expect(process.cpuUsage(begun).user / 1000).toBeLessThan(2_500)
})
