import { expect, test } from 'vitest'
import type { PerfView } from '../../../src/shared/bridge/index.ts'
import { PERF } from '../../testing/models.ts'
import { loadFigures } from './loadFigures.ts'

const loads = (...cpu: readonly number[]): PerfView => ({
  ...PERF,
  samples: cpu.map(load => ({ t: 0, cpu: load, ramBytes: 0, gpu: null, vramBytes: null, tps: null })),
})
const rest = (count: number): number[] => Array(count).fill(0.2)

test.each([
  ['one more rest', loads(...rest(5)), loads(...rest(6)), true],
  [
    'a rest that pushes an old peak by less than a pixel',
    loads(60, ...rest(40)),
    loads(60, ...rest(41)),
    true,
  ],
  ['rests that push it further', loads(60, ...rest(40)), loads(60, ...rest(80)), false],
  ['a new peak', loads(...rest(5)), loads(...rest(5), 60), false],
  ['a full graph that moves on', loads(0, 60, ...rest(88)), loads(60, ...rest(89)), false],
  ['another figure', loads(...rest(5)), loads(...rest(4), 0.9), false],
  ['the first readings', loads(), loads(0), false],
])('%s', (_, before, after, isSame) => {
  expect(loadFigures(before) === loadFigures(after)).toBe(isSame)
})
