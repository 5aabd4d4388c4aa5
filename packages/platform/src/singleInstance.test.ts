import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readdirSync, realpathSync, rmSync, symlinkSync } from 'node:fs'
import { createServer } from 'node:net'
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
  await expect.poll(() => started).toHaveBeenCalledOnce()

  const elsewhere = await claimInstance(home, () => true)
  expect(elsewhere).not.toBeNull()
  elsewhere?.close()

  started.mockReturnValue(false)
  const waiting = claimInstance(folder, () => true)
  await expect.poll(() => started).toHaveBeenCalledTimes(2)
  first?.close()
  const next = await waiting
  expect(next).not.toBeNull()
  next?.close()
})

test('a killed process leaves its folder free, however long the path, and other users have no part in it', async () => {
  const folder = join(home, 'long'.repeat(30))
  mkdirSync(folder)
  const script = `process.chdir(${JSON.stringify(folder)})
    require('node:net').createServer().listen('instance', () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', script])
  // Outside the folder, another user of the computer could take the address first.
  expect(readdirSync(folder)).toEqual(['instance'])

  const claims = await Promise.all([1, 2, 3].map(() => claimInstance(folder, () => true)))
  expect(claims.filter(Boolean)).toHaveLength(1)
  expect(readdirSync(folder)).toEqual(['instance', 'instance.lock'])
  for (const server of claims) server?.close()
})

test('a lock that cannot be used is named', async () => {
  const folder = join(home, 'unusable')
  mkdirSync(join(folder, 'instance.lock'), { recursive: true })
  await expect(claimInstance(folder, () => true)).rejects.toThrow(`file ${join(folder, 'instance.lock')} (`)
})

test('on Windows, another user who takes the address first keeps nobody from starting', async () => {
  const folder = join(home, 'windows')
  mkdirSync(folder)
  const windows = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const name = createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 32)
  const stranger = createServer().listen(`\\\\.\\pipe\\velmora-${name}`)
  await once(stranger, 'listening')
  expect(await claimInstance(folder, () => true)).not.toBeNull()
  stranger.close()
  windows.mockRestore()
})
