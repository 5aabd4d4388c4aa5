import { expect, test } from 'vitest'
import { chartPath, type Reading } from './chartPath.ts'

test.each<[string, readonly Reading[], boolean, string]>([
  ['nothing', [], true, ''],
  ['no reading', [null, null], true, ''],
  ['one value', [50], false, 'M10.00,5.00'],
  ['values beyond the scale', [250, -5], false, 'M0.00,0.00L10.00,10.00'],
  ['a gap in a line', [100, Number.NaN, 0], false, 'M0.00,0.00M10.00,10.00'],
  ['a gap in an area', [100, null, 0], true, 'M0.00,0.00L10.00,10.00L10.00,10L0.00,10Z'],
  ['an area that starts late', [null, 100, 0], true, 'M5.00,0.00L10.00,10.00L10.00,10L5.00,10Z'],
])('%s', (_, values, closed, path) => {
  expect(chartPath(values, 100, 10, 10, closed)).toBe(path)
})
