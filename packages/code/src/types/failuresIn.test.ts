import { expect, test } from 'vitest'
import { failuresIn } from './failuresIn.ts'

const lines = (count: number, line: (index: number) => string) =>
  Array.from({ length: count }, (_, at) => line(at))

const FAILURES = [
  ['not ok 12 - adds up', '  expected: 3', '  actual: 4'],
  [' FAIL  test/fare.test.ts > charges the night fare', 'AssertionError: expected 4.6 to be 5.75'],
  ['--- FAIL: TestFare (0.00s)', '    fare_test.go:18: got 4.6'],
  ['E       assert 4.6 == 5.75', 'test_fare.py:18: AssertionError'],
  ['error[E0308]: mismatched types', ' --> src/fare.rs:18:9'],
]

test('of a long output stay all failures, and the summary, but not the table of what was tested', () => {
  const output = [
    ...FAILURES.flatMap(failure => [...lines(80, at => `ok ${at} - throws no error`), ...failure]),
    ...lines(300, at => `src/file-${at}.ts | 85.71 | 66.67 | 100 | 12-14`),
    'Tests: 5 failed, 400 passed',
  ]
  const shown = failuresIn(output.join('\n'), 2_000)
  expect(shown.length).toBeLessThanOrEqual(2_000)
  for (const line of [...FAILURES.flat(), 'Tests: 5 failed, 400 passed']) expect(shown).toContain(line)
  expect(shown).toMatch(/^… \(\d+ lines left out\) …\n/)
  expect(shown).not.toContain('85.71')
})

test('without a failure that it knows, the end stays', () => {
  const output = lines(1_000, at => `line ${at}`).join('\n')
  expect(failuresIn(output, 500)).toMatch(/^… \(\d+ lines left out\) …\n(?:line 9\d\d\n)+line 999$/)
  expect(failuresIn(output, 50_000)).toBe(output)
})

test('a table with a line between its rows takes no more room than there is', () => {
  const rows = lines(500, at => `+---+\n| ${at} | ${'value '.repeat(20)} | ok |`)
  const shown = failuresIn([...rows, 'Error: no such row'].join('\n'), 3_000)
  expect(shown.length).toBeLessThanOrEqual(3_000)
  expect(shown).toContain('Error: no such row')
})
