import {
  appendFileSync,
  chmodSync,
  existsSync,
  readFileSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { AgentWrites } from '@velmora/programs'
import { expect, it, vi } from 'vitest'
import { sampleAction } from '../../../testing/records.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import type { ToolInput } from '../../contract.ts'
import { contentToText } from '../../resultText.ts'
import { EarlierFiles } from './EarlierFiles.ts'
import { FilesProvider } from './FilesProvider.ts'

const PICTURE = Buffer.from([0x89, 0x50, 0, 0xff, 0x0d, 0x0a, 0xc3])
const DAY_MS = 24 * 3_600_000

/** A granted folder, what is kept of it, and steps that the user says "yes" to. */
function workplace({ bin = { has: async () => false, take: async () => {} } } = {}) {
  const [root, kept] = [temporaryFolder(), join(temporaryFolder(), 'kept')]
  const ctx = toolContext({ directories: [root] })
  let steps = 0
  const step = async (name: string, file: string, more: ToolInput = {}) => {
    // As after a restart: nothing is remembered but what is on the disk.
    const provider = new FilesProvider(undefined, new AgentWrites(), { earlier: new EarlierFiles(kept), bin })
    const input = { path: join(root, file), ...more }
    const toolCallId = `tc_${++steps}`
    const seen = await provider.foresee(name, input, { ...ctx, toolCallId })
    if (!seen.possible) return { told: contentToText(seen.result.content), toolCallId }
    const details = seen.details ?? []
    const approved = { action: sampleAction(), details }
    const result = await provider.execute(name, input, { ...ctx, toolCallId, approved })
    const holds = details.find(({ label }) => label === 'What it holds now')?.value
    return { result, holds, toolCallId, isReversible: seen.action?.reversible }
  }
  return {
    root,
    kept,
    step,
    earlier: (now?: Date) => new EarlierFiles(kept, { now: () => now ?? new Date() }),
  }
}

it('brings back a list and a picture after a wrong “yes”, as they were', async () => {
  const { root, kept, step, earlier } = workplace()
  const [list, photo] = [join(root, 'ideas.txt'), join(root, 'wanda.png')]
  writeFileSync(list, 'a boat\na book\n')
  writeFileSync(photo, PICTURE)
  chmodSync(photo, 0o640)
  const taken = new Date('2019-07-04T18:00:00Z')
  utimesSync(photo, taken, taken)

  const written = await step('files_write', 'ideas.txt', { content: 'Wanda gets a plant', mode: 'overwrite' })
  const deleted = await step('files_delete', 'wanda.png')
  const told = { holds: 'Can be put back for a month', isReversible: true }
  expect([written, deleted]).toMatchObject([told, told])
  expect(statSync(kept).mode & 0o777).toBe(0o700)

  // The agent names the path, or the step, and sees nothing of it.
  const back = await step('files_restore', 'wanda.png')
  expect(readFileSync(photo)).toEqual(PICTURE)
  expect(statSync(photo)).toMatchObject({ mtime: taken, mode: 0o100640 })
  expect(JSON.stringify(back.result)).not.toContain('PNG')

  // The user undoes what they put back, too.
  expect(await earlier().putBack(written.toolCallId)).toMatchObject({ isBack: true, canUndo: true })
  expect(readFileSync(list, 'utf8')).toBe('a boat\na book\n')
  await earlier().putBack(written.toolCallId)
  expect(readFileSync(list, 'utf8')).toBe('Wanda gets a plant')
})

it('puts back what was replaced also while the file is there, and leaves alone what the user has put back', async () => {
  const { root, step, earlier } = workplace()
  const card = join(root, 'card.txt')
  writeFileSync(card, 'my own notes')
  const { toolCallId } = await step('files_write', 'card.txt', { content: 'la silla', mode: 'overwrite' })
  for (const held of ['my own notes', 'la silla', 'my own notes']) {
    await step('files_restore', 'card.txt')
    expect(readFileSync(card, 'utf8')).toBe(held)
  }
  await step('files_restore', 'card.txt')
  await earlier().putBack(toolCallId)
  expect((await step('files_restore', 'card.txt')).told).toContain('The user has already put back')
  expect(readFileSync(card, 'utf8')).toBe('my own notes')
})

it('undoes the latest step on a list, also when that only added a line', async () => {
  const { root, step, earlier } = workplace()
  const list = join(root, 'shopping.txt')
  writeFileSync(list, 'oats\n')
  await step('files_write', 'shopping.txt', { content: 'rice\n', mode: 'overwrite' })
  const added = await step('files_write', 'shopping.txt', { content: 'tea\n', mode: 'append' })
  await step('files_restore', 'shopping.txt')
  expect(readFileSync(list, 'utf8')).toBe('rice\n')
  await earlier().putBack(added.toolCallId)
  expect(readFileSync(list, 'utf8')).toBe('rice\n')
})

it('names what came later before the user puts back what was there', async () => {
  const { root, step, earlier } = workplace()
  const guests = join(root, 'guests.txt')
  writeFileSync(guests, 'Ana\nBen\n')
  const { toolCallId: id } = await step('files_write', 'guests.txt', {
    content: 'Ana\nBenjamin\n',
    mode: 'overwrite',
  })
  appendFileSync(guests, 'Cleo\nDan\n')
  const later = await earlier().putBack(id)
  expect(later).toMatchObject({ value: 'Benjamin\nCleo\nDan' })
  expect(readFileSync(guests, 'utf8')).toContain('Cleo')

  // What comes while they read that is named, too.
  appendFileSync(guests, 'Eve\n')
  const agreed = async (told: object) => earlier().putBack(id, 'version' in told ? String(told.version) : '')
  const again = await agreed(later)
  expect(again).toMatchObject({ value: 'Benjamin\nCleo\nDan\nEve' })
  expect(await agreed(again)).toMatchObject({ isBack: true, canUndo: true })
  expect(readFileSync(guests, 'utf8')).toBe('Ana\nBen\n')

  appendFileSync(guests, 'Finn\n')
  expect(await earlier().putBack(id)).toMatchObject({ value: 'Ben\nFinn' })
})

it('keeps it for a month', async () => {
  const { root, step, earlier } = workplace()
  writeFileSync(join(root, 'speech.md'), 'Dear all')
  const { toolCallId: id } = await step('files_delete', 'speech.md')
  const after = (days: number) => new Date(Date.now() + days * DAY_MS)
  await earlier(after(29)).expire()
  expect(await earlier(after(29)).find({ id })).toBeDefined()
  expect(await earlier(after(31)).find({ id })).toBeUndefined()
  await earlier(after(31)).expire()
  expect(await earlier().find({ id })).toBeUndefined()
  expect((await step('files_restore', 'speech.md')).told).toContain('Nothing is kept of')
})

it.each([
  ['Goes to the bin', true, true],
  ['Is lost for good', false, false],
])('says of a large file that it %s', async (holds, hasBin, isReversible) => {
  const take = vi.fn(async () => {})
  const { root, step } = workplace({ bin: { has: async () => hasBin, take } })
  const film = join(root, 'film.mp4')
  writeFileSync(film, '')
  truncateSync(film, 80 * 1_048_576)
  expect(await step('files_delete', 'film.mp4')).toMatchObject({ holds, isReversible })
  expect(take.mock.calls).toEqual(hasBin ? [[film]] : [])
  expect(existsSync(film)).toBe(false)
})

it('deletes nothing when the bin refuses it, and says the next time that it would be lost', async () => {
  const take = async () => Promise.reject(new Error('The disk has no bin.'))
  const { root, kept } = workplace()
  const film = join(root, 'film.mp4')
  writeFileSync(film, '')
  truncateSync(film, 80 * 1_048_576)
  const bin = { has: async () => true, take }
  const provider = new FilesProvider(undefined, new AgentWrites(), { earlier: new EarlierFiles(kept), bin })
  const ctx = toolContext({ directories: [root] })
  const asked = async () => {
    const seen = await provider.foresee('files_delete', { path: film }, ctx)
    return seen.possible ? seen.details : undefined
  }
  expect(await asked()).toMatchObject([{ value: 'Goes to the bin' }])
  expect(await provider.execute('files_delete', { path: film }, ctx)).toMatchObject({
    error: `Could not delete "${film}": The disk has no bin.`,
  })
  expect(existsSync(film)).toBe(true)
  expect(await asked()).toMatchObject([{ value: 'Is lost for good' }])
})
