import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, test, vi } from 'vitest'
import { resolveUvPath } from './outsidePrograms.ts'

afterEach(() => vi.unstubAllEnvs())

test('a wrong VELMORA_UV_PATH doesn’t hide the uv that was shipped', () => {
  const resources = temporaryFolder()
  const uv = join(resources, process.platform === 'win32' ? 'uv.exe' : 'uv')
  vi.stubEnv('VELMORA_UV_PATH', join(resources, 'missing'))
  expect(resolveUvPath({ installed: true, resources })).toBeUndefined()
  writeFileSync(uv, '')
  expect(resolveUvPath({ installed: true, resources })).toBe(uv)
})
