import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { claimInstance } from './singleInstance.ts'

const home = mkdtempSync(join(tmpdir(), 'velmora-instance-'))
afterAll(() => rmSync(home, { recursive: true }))

test('a data folder has one instance, which hears of every other start', async () => {
  const folder = join(home, 'data')
  mkdirSync(folder)
  symlinkSync(folder, join(home, 'same'))
  const started = vi.fn()
  const first = await claimInstance(folder, started)
  expect(await claimInstance(join(home, 'same'), vi.fn())).toBeNull()
  await vi.waitFor(() => expect(started).toHaveBeenCalledOnce())

  const elsewhere = await claimInstance(home, vi.fn())
  expect(elsewhere).not.toBeNull()
  elsewhere?.close()
  await new Promise(resolve => first?.close(resolve))
  const next = await claimInstance(folder, vi.fn())
  expect(next).not.toBeNull()
  next?.close()
})
