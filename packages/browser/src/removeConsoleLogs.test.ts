import { readdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { removeConsoleLogs } from './removeConsoleLogs.ts'

it("removes the automation server's logs, and nothing that a task shows or the user may want", async () => {
  const folder = temporaryFolder()
  const stays = ['Report (1).pdf', 'console.log', 'page-2026-01-01T00-00-00-000Z.png']
  for (const name of [...stays, 'console-2026-01-02T00-00-00-000Z.log']) writeFileSync(join(folder, name), '')
  await removeConsoleLogs(folder)
  expect(readdirSync(folder).toSorted()).toEqual(stays.toSorted())
})
