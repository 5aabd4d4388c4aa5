import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { JsonFile } from './JsonFile.ts'
import { isRecord } from './json.ts'
import { temporaryFolder } from './testing/temporaryFolder.ts'

const open = (path: string) =>
  new JsonFile(path, content => {
    if (isRecord(content) && typeof content.count === 'number') return { count: content.count }
  })

it('keeps the last of several states, for the user alone', async () => {
  const path = join(temporaryFolder(), 'state', 'count.json')
  const file = open(path)
  expect(await file.read()).toBeUndefined()
  expect(file.damaged).toBe(false)
  await Promise.all([1, 2, 3].map(count => file.write({ count })))
  expect(await open(path).read()).toEqual({ count: 3 })
  if (process.platform !== 'win32') expect(statSync(path).mode & 0o777).toBe(0o600)
})

it('holds the old state or the new one at every moment at which a crash could come', async () => {
  const path = join(temporaryFolder(), 'count.json')
  const file = open(path)
  await file.write({ count: 1 })
  const long = { count: 2, rest: 'x'.repeat(5_000_000) }
  let written = false
  const writing = file.write(long).finally(() => {
    written = true
  })
  const seen = new Set<unknown>()
  while (!written) {
    seen.add(JSON.parse(readFileSync(path, 'utf8')).count)
    await new Promise(setImmediate)
  }
  await writing
  expect(seen).toContain(1)
  expect(await file.read()).toEqual({ count: 2 })
})

it('sets a damaged file aside before it writes, also one that was never read', async () => {
  const folder = temporaryFolder()
  const path = join(folder, 'count.json')
  writeFileSync(path, '{"count": 1')
  const file = open(path)
  expect([await file.read(), file.damaged, readdirSync(folder)]).toEqual([undefined, true, ['count.json']])
  await open(path).write({ count: 2 })
  const [kept = ''] = readdirSync(folder).filter(name => name !== 'count.json')
  expect(readFileSync(join(folder, kept), 'utf8')).toBe('{"count": 1')
  expect(await file.read()).toEqual({ count: 2 })
  expect(file.damaged).toBe(false)
})

it('tells who waits that writing failed, leaves nothing half written, and writes the next state', async () => {
  const folder = temporaryFolder()
  const path = join(folder, 'count.json')
  const file = open(path)
  await file.read()
  mkdirSync(join(path, 'in the way'), { recursive: true })
  await expect(file.write({ count: 1 })).rejects.toThrow()
  expect(readdirSync(folder)).toEqual(['count.json'])
  await file.setAside()
  await file.write({ count: 2 })
  expect(await file.read()).toEqual({ count: 2 })
})
