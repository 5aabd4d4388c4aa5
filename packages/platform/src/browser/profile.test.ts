import { mkdtempSync, readdirSync, rmSync, symlinkSync } from 'node:fs'
import { hostname, tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { prepareProfile } from './profile.ts'

const folder = mkdtempSync(join(tmpdir(), 'velmora-profile-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('only a lock from before the computer got another name is dropped', () => {
  const lock = join(folder, 'SingletonLock')
  symlinkSync('old-name-77', lock)
  prepareProfile(folder)
  expect(readdirSync(folder)).toEqual(['Default'])
  symlinkSync(`${hostname()}-77`, lock)
  prepareProfile(folder)
  expect(readdirSync(folder)).toContain('SingletonLock')
})
