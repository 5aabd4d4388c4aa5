import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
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

test('the browser keeps its preferences, but none that are damaged', () => {
  const file = join(folder, 'Default', 'Preferences')
  prepareProfile(folder)
  const first = readFileSync(file, 'utf8')
  for (const [found, left] of [
    ['{"own":1}', '{"own":1}'],
    [first.slice(0, 20), first],
    ['', first],
  ] as const) {
    writeFileSync(file, found)
    prepareProfile(folder)
    expect(readFileSync(file, 'utf8')).toBe(left)
  }
  rmSync(folder, { recursive: true })
  writeFileSync(folder, 'a file')
  expect(() => prepareProfile(folder)).toThrow(/Let it write there, then start Velmora again.$/)
})
