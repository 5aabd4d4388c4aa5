import { closeSync, openSync, readdirSync, statSync, writeSync } from 'node:fs'
import { dirname, join } from 'node:path'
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
    hasLost: true,
  })
  expect(repaired.getSetting(AUTOMATION_SETTING)).toBe(false)
  repaired.close()
})
