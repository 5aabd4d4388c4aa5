import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { findBrowser, passOver } from './findBrowser.ts'

const folder = mkdtempSync(join(tmpdir(), 'velmora-browsers-'))
afterAll(() => rmSync(folder, { recursive: true }))

test('takes the chosen browser, else an installed one, and else says what to install', () => {
  const env = { PATH: `:/nowhere:${folder}` }
  expect(() => findBrowser(env, 'linux')).toThrow('Install one of them, then start Velmora again.')
  const [chrome, own] = ['google-chrome', 'own'].map(name => join(folder, name))
  writeFileSync(join(folder, 'chromium'), 'not a program', { mode: 0o644 })
  for (const program of [chrome, own]) writeFileSync(String(program), '', { mode: 0o755 })
  expect(findBrowser(env, 'linux')).toBe(chrome)
  expect(findBrowser({ ...env, VELMORA_BROWSER: own }, 'linux')).toBe(own)
  expect(() => findBrowser({ ...env, VELMORA_BROWSER: '/nowhere/x' }, 'linux')).toThrow(
    'Correct VELMORA_BROWSER',
  )
})

test('takes the next browser when one can’t be used, and begins anew when there is no other', () => {
  const PATH = join(folder, 'more')
  const [first, next] = [join(PATH, 'microsoft-edge'), join(PATH, 'chromium-browser')]
  mkdirSync(PATH)
  for (const program of [first, next]) writeFileSync(program, '', { mode: 0o755 })
  symlinkSync(first, join(PATH, 'microsoft-edge-stable'))
  const env = { PATH }
  expect(passOver(first, env)).toBe(true)
  expect(findBrowser(env, 'linux')).toBe(next)
  expect(passOver(next, env)).toBe(false)
  expect(findBrowser(env, 'linux')).toBe(first)
})
