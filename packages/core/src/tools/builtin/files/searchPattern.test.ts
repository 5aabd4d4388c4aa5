import { expect, it } from 'vitest'
import { searchPattern } from './searchPattern.ts'

it.each<[pattern: string, path: string, isFound: boolean]>([
  ['*.{jpg,png}', '/a/Wanda.PNG', true],
  ['*.{jpg,png}', '/a/wanda.gif', false],
  ['{a,b{c,d}}.txt', '/x/bd.txt', true],
  ['members', '/a/Club members 2026.csv', true],
  ['members', '/members/list.csv', false],
  ['Club/*.csv', '/home/ana/club/dues.csv', true],
  ['Club/*.csv', '/home/ana/other/dues.csv', false],
  ['Club/*.csv', '/home/ana/club/old/dues.csv', false],
  ['Club/**/*.csv', '/home/ana/club/old/er/dues.csv', true],
  ['Club/**/*.csv', '/home/ana/club/dues.csv', true],
  ['**/dues.csv', '/home/dues.csv', true],
  ['./*.csv', '/home/dues.csv', true],
  ['Club/', '/home/ana/Club', true],
])('%s finds %s: %s', (pattern, path, isFound) => {
  const at = path.lastIndexOf('/')
  expect(searchPattern(pattern).test(path.slice(at + 1), path.slice(0, at))).toBe(isFound)
})

it('answers at once, whatever the pattern is', () => {
  const pattern = searchPattern(`${'{a,b}'.repeat(30)}${'/**'.repeat(40)}/x`)
  expect(pattern.test('x', '/a'.repeat(1_000))).toBe(false)
})
