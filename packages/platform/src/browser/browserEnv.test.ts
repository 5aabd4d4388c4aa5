import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { browserEnv } from './browserEnv.ts'

test('the browser hears of no folder for temporary files in which it could make no socket', () => {
  const folder = mkdtempSync('/tmp/velmora-')
  const long = join(folder, 'long'.repeat(20))
  mkdirSync(long)
  const given = [folder, long, join(folder, 'gone'), '', undefined]
  expect(given.map(TMPDIR => browserEnv({ HOME: '/h', TMPDIR }).TMPDIR)).toEqual([
    folder,
    ...Array(4).fill(undefined),
  ])
  rmSync(folder, { recursive: true })
})
