import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { claimInstance } from './singleInstance.ts'

const home = mkdtempSync(join(tmpdir(), 'velmora-instance-'))
afterAll(() => rmSync(home, { recursive: true }))

test('a data folder has one instance, which hears of every other start until it ends', async () => {
  const folder = join(home, 'data')
  mkdirSync(folder)
  symlinkSync(folder, join(home, 'same'))
  const started = vi.fn(() => true)
  const first = await claimInstance(folder, started)
  expect(await claimInstance(join(home, 'same'), () => true)).toBeNull()
  await vi.waitFor(() => expect(started).toHaveBeenCalledOnce())

  const elsewhere = await claimInstance(home, () => true)
  expect(elsewhere).not.toBeNull()
  elsewhere?.close()

  started.mockReturnValue(false)
  const waiting = claimInstance(folder, () => true)
  await vi.waitFor(() => expect(started).toHaveBeenCalledTimes(2))
  first?.close()
  const next = await waiting
  expect(next).not.toBeNull()
  next?.close()
})
