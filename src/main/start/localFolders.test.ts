import { resolve } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { resolveAiDir, resolveUpdatesDir } from './localFolders.ts'

afterEach(() => vi.unstubAllEnvs())

test('Models and updates have folders of their own, which only development builds can have elsewhere', () => {
  vi.stubEnv('HOME', '/home/ann')
  vi.stubEnv('LOCALAPPDATA', '  ')
  const check = { installed: false, isolated: '/tmp/check' }
  expect(resolveAiDir({ installed: false })).toBe('/home/ann/AppData/Local/Velmora/ai')
  expect(resolveUpdatesDir({ installed: false })).toBe('/home/ann/AppData/Local/Velmora/updates-dev')
  expect([resolveAiDir(check), resolveUpdatesDir(check)]).toEqual(['/tmp/check/ai', '/tmp/check/updates'])

  vi.stubEnv('LOCALAPPDATA', '/data')
  vi.stubEnv('VELMORA_AI_DIR', 'models')
  vi.stubEnv('VELMORA_UPDATES_DIR', 'updates')
  expect([resolveAiDir(check), resolveUpdatesDir(check)]).toEqual([resolve('models'), resolve('updates')])
  const installed = { ...check, installed: true }
  expect(resolveAiDir(installed)).toBe('/tmp/check/ai')
  expect(resolveUpdatesDir(installed)).toBe('/data/Velmora/updates')
})
