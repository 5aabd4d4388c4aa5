import { resolve } from 'node:path'
import { expect, test } from 'vitest'
import { smokeTarget } from './smokeTarget.ts'

test.each([
  [['--smoke', 'out/a.json'], { VELMORA_SMOKE: 'b.json' }, 'out/a.json'],
  [['--smoke', '--hidden'], {}, null],
  [['--hidden', '--smoke'], { VELMORA_SMOKE: ' b.json ' }, 'b.json'],
  [['--smoke', '--hidden', '--smoke', 'a.json'], {}, null],
  [[], { VELMORA_SMOKE: '  ' }, null],
])('%j with %j writes to %j', (argv, env, file) => {
  expect(smokeTarget(argv, env)).toBe(file && resolve(file))
})
