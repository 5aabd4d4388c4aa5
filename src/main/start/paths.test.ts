import { chmodSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, test, vi } from 'vitest'
import { configureUserData, resolveAppPaths } from './paths.ts'

afterEach(() => vi.unstubAllEnvs())

test('the user-data folder: VELMORA_USER_DATA, else a fresh folder for a smoke run, else the platform’s', () => {
  const standard = temporaryFolder()
  const useDataDir = vi.fn()
  const host = { defaultDataDir: () => standard, dataDir: () => standard, useDataDir }

  vi.stubEnv('TMPDIR', standard)
  vi.stubEnv('VELMORA_USER_DATA', '  ')
  expect(configureUserData(host, false)).toBe(standard)
  expect(useDataDir).not.toHaveBeenCalled()
  const smoke = configureUserData(host, true)
  expect(smoke).toContain('velmora-smoke-')
  expect(configureUserData(host, true)).not.toBe(smoke)

  const chosen = join(standard, 'a', 'b')
  vi.stubEnv('VELMORA_USER_DATA', ` ${relative('.', chosen)} `)
  expect(configureUserData(host, true)).toBe(chosen)
  expect(useDataDir).toHaveBeenLastCalledWith(chosen)
  if (process.platform !== 'win32') expect(statSync(chosen).mode & 0o777).toBe(0o700)
})

test.skipIf(process.platform === 'win32')(
  'in an open data folder the database and the logs are closed',
  () => {
    const userData = temporaryFolder()
    chmodSync(userData, 0o755)
    mkdirSync(join(userData, 'logs'), { mode: 0o755 })
    writeFileSync(join(userData, 'velmora.db'), '', { mode: 0o644 })
    const { db, logs } = resolveAppPaths(userData)
    expect([db, logs].map(path => statSync(path).mode & 0o077)).toEqual([0, 0])
  },
)
