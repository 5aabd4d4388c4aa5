import { expect, test } from 'vitest'
import { isSameMeanwhile, withoutDrift } from './isSameMeanwhile.ts'

test.each([
  ['Pay now 09:59', 'Pay now 09:29', true],
  ['Pay now 09:59', 'Pay now 07:59', false],
  ['Pay 10 €', 'Pay 1000 €', false],
  ['Total 10.59 €', 'Total 10.29 €', false],
  ['Send (45)', 'Send (15)', true],
  ['Delete (3)', 'Delete (40)', false],
  ['Sent 3 minutes ago', 'Sent 4 minutes ago', true],
  ['3 mugs', '4 mugs', false],
  ['Film · 3.0 MiB · 75.2%', 'Film · 3.0 MiB · 80.1%', true],
  ['Interest: 1.2%', 'Interest: 9.9%', false],
  ['Ben’s laptop · 0 B/s (492 B)', 'Ben’s laptop · 12 KiB/s (3.1 MiB)', true],
])('%s is the same as %s half a minute later: %s', (before, after, isSame) => {
  expect(isSameMeanwhile(before, after, 30_000)).toBe(isSame)
})

test.each([
  ['Server · 107.35 MB', 'Server · 107.72 MB', true],
  ['Hall · 21.5 °C', 'Hall · 21,9 °C', true],
  ['Hall · 21.5 °C', 'Hall · 12 °C', false],
  ['Backup · 1 GB', 'Backup · 1 MB', false],
  ['Flour · 5.0 kg', 'Flour · 5.1 kg', false],
])('%s may have drifted to %s: %s', (before, after, isSame) => {
  expect(withoutDrift(before, after) === before).toBe(isSame)
})
