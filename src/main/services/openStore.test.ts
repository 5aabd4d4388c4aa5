import { closeSync, openSync, readdirSync, readFileSync, statSync, writeFileSync, writeSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { AUTOMATION_SETTING } from '@velmora/core'
import { sampleTask } from '@velmora/core/testing'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { DESKTOP_SETTING } from '../settings/settings.ts'
import { openStore } from './openStore.ts'

const log = { info() {}, warn() {}, error() {} }

it('repairs a damaged database at the start, and lets nothing run before the user has looked', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const store = await openStore(file, log)
  for (let at = 0; at < 200; at++) store.insertTask(sampleTask(`task${at}`))
  store.close()
  const page = 4096
  const handle = openSync(file, 'r+')
  writeSync(handle, Buffer.alloc(page), 0, page, statSync(file).size - 20 * page)
  closeSync(handle)

  const repaired = await openStore(file, log)
  expect(repaired.listTasks().length).toBeGreaterThan(150)
  const kept = readdirSync(dirname(file)).find(name => name.startsWith('velmora damaged'))
  expect(repaired.getSetting(DESKTOP_SETTING.damagedDatabase)).toEqual({
    file: join(dirname(file), kept ?? ''),
    lost: expect.arrayContaining(['some tasks']),
  })
  expect(repaired.getSetting(AUTOMATION_SETTING)).toBe(false)
  repaired.close()
})

it('starts with all others where one record is damaged', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const store = await openStore(file, log)
  for (let at = 0; at < 3; at++) store.insertTask(sampleTask(`task${at}`, { intent: `Call ${at}` }))
  store.close()
  const bytes = readFileSync(file)
  bytes.fill(0, bytes.indexOf('Call 1'), bytes.indexOf('Call 1') + 6)
  writeFileSync(file, bytes)

  for (const start of [1, 2]) {
    const repaired = await openStore(file, log)
    expect(repaired.listTasks().length, `start ${start}`).toBe(2)
    repaired.close()
  }
  // Only the first start had anything to repair.
  expect(readdirSync(dirname(file)).filter(name => name.startsWith('velmora damaged'))).toHaveLength(1)
})

it('starts with the rest where the names of some tables are lost', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const store = await openStore(file, log)
  store.insertTask(sampleTask('task'))
  store.close()
  const damaged = new DatabaseSync(file, { defensive: false })
  damaged.exec("PRAGMA writable_schema = ON; DELETE FROM sqlite_schema WHERE tbl_name LIKE 'schedule%'")
  damaged.close()

  const repaired = await openStore(file, log)
  expect([repaired.listTasks().length, repaired.listSchedules()]).toEqual([1, []])
  repaired.close()
})
