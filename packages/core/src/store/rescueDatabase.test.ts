import {
  closeSync,
  copyFileSync,
  existsSync,
  openSync,
  readdirSync,
  readFileSync,
  renameSync,
  statSync,
  truncateSync,
  writeFileSync,
  writeSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { sampleTask } from '../testing/records.ts'
import { DamagedDatabase } from './DamagedDatabase.ts'
import { finishRescue, hasDamage, rescueDatabase } from './rescueDatabase.ts'
import { SqliteStore } from './SqliteStore.ts'

const PAGE = 4096
const COUNT = 300

async function filledFile(): Promise<string> {
  const file = join(temporaryFolder(), 'velmora.db')
  const store = await SqliteStore.open(file)
  store.transaction(() => {
    for (let at = 0; at < COUNT; at++) {
      store.insertTask(sampleTask(`task${at}`, { intent: `${at} `.repeat(at % 50 === 0 ? 4000 : 30) }))
      store.appendMessage(`task${at}`, { role: 'user', content: `${at}` })
    }
    store.setSetting('theme', 'dark')
  })
  store.close()
  return file
}

function damage(file: string, page: number): void {
  const handle = openSync(file, 'r+')
  writeSync(handle, Buffer.alloc(PAGE, page % 2 ? 0 : 0xa7), 0, PAGE, page * PAGE)
  closeSync(handle)
}

/** As a disk does that lost what it should have written. */
function overwrite(file: string, text: string): void {
  const bytes = readFileSync(file)
  for (let at = bytes.indexOf(text); at >= 0; at = bytes.indexOf(text)) bytes.fill(0, at, at + text.length)
  writeFileSync(file, bytes)
}

it('goes on with all that can be read, wherever a page is damaged', async () => {
  const whole = await filledFile()
  const pages = statSync(whole).size / PAGE
  // The second page tells the version; the last ones hold records.
  for (const page of [1, pages - 3, pages - 40, pages - 70]) {
    const file = join(temporaryFolder(), 'velmora.db')
    copyFileSync(whole, file)
    damage(file, page)
    const { keptAs, lost } = rescueDatabase(file)
    // The version can be told from what there is.
    expect([existsSync(keptAs), lost.length > 0]).toEqual([true, page !== 1])
    const store = await SqliteStore.open(file)
    expect(store.listTasks().length).toBeGreaterThan(COUNT - 40)
    expect(store.getSetting('theme')).toBe('dark')
    store.insertTask(sampleTask('new'))
    store.close()
  }
})

it('finds all rows of a table whose first page is damaged', async () => {
  const file = await filledFile()
  const database = new DatabaseSync(file)
  const found = database.prepare("SELECT rootpage FROM sqlite_schema WHERE name = 'tasks'").get()
  database.close()
  damage(file, Number(found?.rootpage) - 1)
  expect(rescueDatabase(file).lost).toEqual([])
  const store = await SqliteStore.open(file)
  expect(store.listTasks()).toHaveLength(COUNT)
  store.close()
})

it('names what it leaves out, and keeps a task of which only the prompt is damaged', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const store = await SqliteStore.open(file)
  store.insertTask(sampleTask('task1', { title: 'Tidy Downloads', intent: 'Put the invoices away' }))
  store.insertTask(sampleTask('task2', { title: 'Pay rent', systemPrompt: 'You are careful', model: 'm' }))
  store.appendMessage('task2', { role: 'user', content: 'Pay the rent' })
  store.setSetting('theme', 'dark')
  store.close()
  for (const text of ['the invoices', 'are careful', '"Pay the rent', '"dark']) overwrite(file, text)

  expect(rescueDatabase(file).lost).toEqual([
    'the task “Tidy Downloads”',
    'some settings',
    'steps of “Pay rent”',
  ])
  const rescued = await SqliteStore.open(file)
  expect(rescued.listTasks()).toMatchObject([{ id: 'task2', systemPrompt: null, model: 'm', result: null }])
  rescued.close()
})

it('reads a file whose end is missing', async () => {
  const file = await filledFile()
  truncateSync(file, Math.floor(statSync(file).size * 0.6))
  rescueDatabase(file)
  const store = await SqliteStore.open(file)
  expect(store.listTasks().length).toBeGreaterThan(COUNT / 3)
  store.close()
})

it('says what to do where a page is damaged, and remembers it', async () => {
  const file = await filledFile()
  damage(file, statSync(file).size / PAGE - 40)
  const store = await SqliteStore.open(file)
  expect(() => store.listTasks().map(({ id }) => store.listMessages(id))).toThrow(DamagedDatabase)
  store.close()
  expect(hasDamage(file)).toBe(true)
  rescueDatabase(file)
  expect(hasDamage(file)).toBe(false)
})

it('ends a rescue that a power cut interrupted, and starts none without the names of the tables', async () => {
  const file = await filledFile()
  renameSync(file, `${file}.rescued`)
  writeFileSync(`${file}-wal`, 'of the damaged one')
  finishRescue(file)
  const store = await SqliteStore.open(file)
  expect(store.listTasks()).toHaveLength(COUNT)
  store.close()
  damage(file, 0)
  expect(() => rescueDatabase(file)).toThrow('not a database')
  expect(readdirSync(dirname(file)).sort()).toEqual(['velmora.db', 'velmora.db damaged-wal'])
})
