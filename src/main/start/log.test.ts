import { existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { defaultRedactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, test } from 'vitest'
import { createLogger } from './log.ts'

let dir: string
const read = (name = 'main.log') => readFileSync(join(dir, name), 'utf8')

beforeEach(() => {
  dir = temporaryFolder()
})

test('a line has its time, its level and no secret', () => {
  defaultRedactor.register('hunter2-hunter2')
  const log = createLogger(dir)
  log.info('started')
  log.error('it broke')
  log.error('it broke', new Error('with hunter2-hunter2'))
  const [first, second, third] = read().split('\n')
  expect(first).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z info {2}started$/)
  expect(second).toMatch(/Z error it broke$/)
  expect(third).toMatch(/Z error it broke: Error: with \[REDACTED\]$/)
  defaultRedactor.unregister('hunter2-hunter2')
})

test('a log above 2 MiB is put aside at the first line of a run, not before and not during it', () => {
  const limit = 2_097_152
  writeFileSync(join(dir, 'main.log'), 'x'.repeat(limit))
  const log = createLogger(dir)
  log.info('kept')
  log.info('kept')
  expect(read()).toHaveLength(limit + 2 * 36)
  createLogger(dir).info('new')
  expect(read('main.previous.log')).toHaveLength(limit + 2 * 36)
  expect(read()).toHaveLength(35)
})

test('a missing folder loses lines without an error', () => {
  const log = createLogger(dir)
  rmSync(dir, { recursive: true })
  log.warn('nobody reads this')
  expect(existsSync(dir)).toBe(false)
})
