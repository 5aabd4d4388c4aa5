import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { HARMLESS } from '../consequence/verdict.ts'
import { Habits } from './Habits.ts'
import { Refusals } from './Refusals.ts'
import { RefusedBefore } from './RefusedBefore.ts'

const post = (path: string, body: object) => ({
  method: 'POST',
  url: `https://house.example${path}`,
  kind: 'fetch',
  body: JSON.stringify(body),
})

test('knows after a restart what was refused, but for what only reads, until the user agrees to it', async () => {
  const folder = temporaryFolder()
  const message = post('/messages', { text: 'The key is under the mat', at: 1_798_897_459_056 })
  const list = post('/rpc', { run: 'rows' })
  const last = new RefusedBefore(folder)
  const refused = [message, list].map(request => ({ request, verdict: HARMLESS }))
  new Refusals(last).addForGood(refused, 'step')
  await last.saved
  expect(await readFile(join(folder, 'refused.json'), 'utf8')).not.toMatch(/key|house/)

  const before = new RefusedBefore(folder)
  await before.read()
  const refusals = new Refusals(before)
  const again = post('/messages', { text: 'The key is under the mat', at: 1_798_997_459_056 })
  const other = post('/messages', { text: 'Happy new year' })
  expect([again, other, list].map(each => refusals.has(each))).toEqual([true, false, false])
  refusals.forget([again])
  expect(refusals.has(again)).toBe(false)
})

test('lets a page go on with its own saving after a "no" to another number, but not with that one', async () => {
  const folder = temporaryFolder()
  const save = (volume: number) => post('/settings/save', { volume, theme: 'dark' })
  const habits = new Habits()
  habits.note(save(40), false, true)
  const last = new RefusedBefore(folder)
  new Refusals(last, habits).addForGood([{ request: save(55), verdict: HARMLESS }], 'step')
  await last.saved

  const before = new RefusedBefore(folder)
  await before.read()
  expect([save(40), save(55)].map(each => before.has(each))).toEqual([false, true])
})
