import { readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { removeOldRecords } from './removeOldRecords.ts'

it("removes the browser's own records, and nothing that the user may want", async () => {
  const folder = temporaryFolder()
  const stays = ['Report (1).pdf', 'list.csv', 'page-2026-01-01T00-00-00-000Z.pdf', 'page-1.png']
  const goes = ['page-2026-01-01T00-00-00-000Z.png', 'element-2026-01-01T00-00-00-000Z.jpeg']
  for (const name of [...stays, ...goes]) {
    writeFileSync(join(folder, name), '')
    utimesSync(join(folder, name), 1, 1)
  }
  const recent = 'page-2026-01-02T00-00-00-000Z.png'
  for (const name of [recent, 'console-2026-01-02T00-00-00-000Z.log']) writeFileSync(join(folder, name), '')
  await removeOldRecords(folder)
  expect(readdirSync(folder).toSorted()).toEqual([...stays, recent].toSorted())
})
