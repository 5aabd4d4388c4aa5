import { readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { isDiskFault } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Schedule } from '../schedule/records.ts'
import { sampleCall, sampleTask } from '../testing/records.ts'
import { createDefaultOperatorAgent } from '../types/agent.ts'
import type { Task } from '../types/task.ts'
import { openNodeSqlite, type StoreDriver } from './driver.ts'
import { SqliteStore } from './SqliteStore.ts'

const newFile = () => join(temporaryFolder(), 'velmora.db')
const newStore = () => SqliteStore.open(newFile())

it('brings files of every age up to date and leaves newer ones alone', async () => {
  const file = newFile()
  const first = await SqliteStore.open(file)
  const origin = { kind: 'schedule', scheduleId: 'hourly' } as const
  const at = (day: number) => `2026-01-0${day}T00:00:00.000Z`
  first.insertTask(sampleTask('alone', { createdAt: at(1) }))
  first.insertTask(sampleTask('a', { createdAt: at(2) }))
  first.insertTask(sampleTask('b', { createdAt: at(3), follows: 'a' }))
  first.insertTask(sampleTask('c', { createdAt: at(4), follows: 'b', conversation: { id: 'a', title: '' } }))
  first.insertTask(sampleTask('run1', { createdAt: at(5), origin }))
  first.insertTask(sampleTask('run2', { createdAt: at(6), origin }))
  first.close()
  const raw = new DatabaseSync(file)
  const versions = () =>
    raw
      .prepare('SELECT version FROM schema_version ORDER BY version')
      .all()
      .map(row => row.version)
  expect(versions()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14])
  expect(raw.prepare("SELECT name FROM sqlite_schema WHERE type = 'table'").all()).toHaveLength(18)

  raw.exec(
    'DELETE FROM schema_version WHERE version > 5; INSERT INTO schema_version VALUES (1); DROP TABLE observations; DROP INDEX tasks_root; DROP INDEX tasks_ended; DROP TABLE device_orders; DROP INDEX tasks_follows; DROP INDEX tasks_threads; DROP INDEX tool_calls_written; DROP INDEX tool_calls_versions; DROP INDEX tasks_undone; ALTER TABLE tasks DROP COLUMN follows; ALTER TABLE tasks DROP COLUMN thread',
  )
  const again = await SqliteStore.open(file)
  expect(again.listLatestTasks(2).map(({ id }) => id)).toEqual(['run2', 'c'])
  expect(again.listLatestTasks(9)).toHaveLength(3)
  again.close()
  expect(versions()).toEqual([1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14])
  raw.exec('INSERT INTO schema_version VALUES (99)')
  ;(await SqliteStore.open(file)).close()
  expect(versions()).toEqual([1, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 99])
  expect(raw.prepare("SELECT follows FROM tasks WHERE id = 'b'").get()).toEqual({ follows: 'a' })
  raw.close()
})

it('gives the finished tasks a page at a time, and counts them', async () => {
  const file = newFile()
  const store = await SqliteStore.open(file)
  const end = (day: number) => `2026-01-0${day}T00:00:00.000Z`
  const add = (id: string, given: Partial<Task>) => store.insertTask(sampleTask(id, given))
  add('first', { state: 'completed', updatedAt: end(1) })
  add('second', { state: 'failed', updatedAt: end(2) })
  add('third', { state: 'completed', updatedAt: end(3) })
  add('delegated', { state: 'completed', updatedAt: end(4), parentId: 'third' })
  add('open', { state: 'paused', updatedAt: end(5) })
  const ids = (filter: Parameters<typeof store.listEndedTasks>[0]) =>
    store.listEndedTasks(filter).map(({ id }) => id)
  expect(ids({ limit: 2 })).toEqual(['third', 'second'])
  expect(ids({ limit: 9, after: { id: 'second', updatedAt: end(2) } })).toEqual(['first'])
  add('another', { state: 'cancelled', updatedAt: end(2) })
  expect(ids({ limit: 9, after: { id: 'second', updatedAt: end(2) } })).toEqual(['another', 'first'])
  const cause = { kind: 'undone', steps: [{ what: 'Save it', how: 'rejected' }] } as const
  add('undone', { state: 'completed', updatedAt: end(1), cause })
  expect(ids({ limit: 9, as: 'completed' })).toEqual(['third', 'first'])
  expect(ids({ limit: 9, as: 'failed' })).toEqual(['second', 'undone'])
  expect(store.countCompletedTasks(end(2))).toEqual({ ever: 3, recently: 1 })
})

it('rolls a failing migration back with its version and keeps the ones before it', async () => {
  const file = newFile()
  const raw = new DatabaseSync(file)
  raw.exec('CREATE TABLE connections (id TEXT)')
  await expect(SqliteStore.open(file)).rejects.toThrow('connections already exists')
  expect(raw.prepare('SELECT MAX(version) AS newest FROM schema_version').get()).toEqual({ newest: 3 })
  raw.close()
})

it('lays patches over records and keeps the stored text compact and in order', async () => {
  const file = newFile()
  const store = await SqliteStore.open(file)
  store.insertTask(sampleTask('t'))
  store.updateTask('t', { state: 'running', title: 'A “new” one\ud800', updatedAt: 'never', id: 'other' })
  const patched = store.updateTask('t', { usage: { ...sampleTask('t').usage, toolCalls: 1 } })
  expect(patched).toMatchObject({
    id: 't',
    state: 'running',
    title: 'A “new” one\ud800',
    usage: { toolCalls: 1 },
  })
  expect(patched.updatedAt).toMatch(/^\d{4}-.*Z$/)
  expect(store.getTask('t')).toEqual(patched)

  const raw = new DatabaseSync(file)
  const row = raw.prepare('SELECT state, updated_at, data FROM tasks').get()
  expect(row).toEqual({ state: 'running', updated_at: patched.updatedAt, data: JSON.stringify(patched) })
  expect(Object.keys(patched)).toEqual(Object.keys(sampleTask('t')))
  raw.close()

  expect(() => store.updateTask('gone', {})).toThrow('Task gone not found.')
  store.insertToolCall(sampleCall('tc1', { taskId: 't' }))
  expect(store.updateToolCall('tc1', { taskId: 'other', state: 'failed' })).toMatchObject({ taskId: 't' })
  store.close()
})

it('never answers from memory what the file no longer says', async () => {
  const file = newFile()
  const store = await SqliteStore.open(file)
  const other = await SqliteStore.open(file)
  store.insertTask(sampleTask('t'))
  store.appendMessage('t', { role: 'user', content: 'one' })
  store.updateTask('t', { title: 'Mine' })
  other.updateTask('t', { title: 'Theirs' })
  expect(store.getTask('t')?.title).toBe('Theirs')
  expect(store.updateTask('t', { state: 'running' }).title).toBe('Theirs')

  const undone = () =>
    store.transaction(() => {
      store.updateTask('t', { title: 'Undone' })
      store.appendMessage('t', { role: 'user', content: 'undone' })
      expect(store.getTask('t')?.title).toBe('Undone')
      expect(store.listMessages('t')).toHaveLength(2)
      throw new Error('no')
    })
  expect(undone).toThrow('no')
  expect(store.getTask('t')?.title).toBe('Theirs')
  other.appendMessage('t', { role: 'assistant', content: 'two' })
  expect(store.listMessages('t').map(({ seq, message }) => [seq, message.content])).toEqual([
    [0, 'one'],
    [1, 'two'],
  ])

  const spend = (by: SqliteStore, id: string) =>
    by.addUsage({ id, at: '2026', taskId: null, agentId: 'a', category: 'model', amountUsd: 1, detail: {} })
  const known = () => [store.getSetting('key'), store.sumUsage({ since: '' })]
  expect(known()).toEqual([undefined, 0])
  other.setSetting('key', 'theirs')
  spend(other, 'theirs')
  spend(store, 'mine')
  expect(known()).toEqual(['theirs', 2])
  expect(() =>
    store.transaction(() => {
      store.setSetting('key', 'undone')
      spend(store, 'undone')
      expect(known()).toEqual(['undone', 3])
      throw new Error('no')
    }),
  ).toThrow('no')
  expect(known()).toEqual(['theirs', 2])
  store.close()
  other.close()
})

it('undoes only the nested level that failed', async () => {
  const store = await newStore()
  store.transaction(() => {
    store.setSetting('outer', 1)
    expect(() =>
      store.transaction(() => {
        store.setSetting('inner', 1)
        throw new Error('inner')
      }),
    ).toThrow('inner')
    expect(() =>
      store.transaction(() => {
        store.setSetting('inner', 2)
        store.insertTask(sampleTask('twice'))
        store.insertTask(sampleTask('twice'))
      }),
    ).toThrow('UNIQUE')
    store.setSetting('after', null)
  })
  expect(['outer', 'inner', 'after'].map(key => store.getSetting(key))).toEqual([1, undefined, null])
  store.close()
})

it('stores nothing of a transaction in which the disk was full, also when that was caught', async () => {
  const file = newFile()
  const driver = await openNodeSqlite(file)
  const store = SqliteStore.fromDriver(driver)
  const limit = (pages: number) => driver.exec(`PRAGMA max_page_count = ${pages}`)
  limit(1)
  const write = () =>
    store.transaction(() => {
      store.setSetting('before', 1)
      expect(() => store.setSetting('large', 'x'.repeat(100_000))).toThrow('full')
      store.setSetting('after', 1)
    })
  expect(write).toThrow(expect.toSatisfy(isDiskFault))
  limit(1_000_000)
  store.transaction(() => store.setSetting('later', 1))
  expect(['before', 'after', 'later'].map(key => store.getSetting(key))).toEqual([undefined, undefined, 1])
  store.close()
})

it.each([
  ['is left open', 'SELECT 1'],
  ['was rolled back by the database itself', 'ROLLBACK'],
])('keeps later writes after a failed commit whose transaction %s', async (_, left) => {
  const file = newFile()
  const driver = await openNodeSqlite(file)
  let failing = false
  const flaky: StoreDriver = {
    ...driver,
    prepare: sql => {
      const statement = driver.prepare(sql)
      if (sql !== 'COMMIT') return statement
      return {
        run: () => {
          if (!failing) return statement.run()
          driver.exec(left)
          throw new Error('disk full')
        },
        get: statement.get,
        all: statement.all,
      }
    },
  }
  const store = SqliteStore.fromDriver(flaky)
  failing = true
  expect(() => store.transaction(() => store.setSetting('lost', 1))).toThrow('disk full')
  failing = false
  store.transaction(() => store.setSetting('kept', 1))
  store.close()
  const again = await SqliteStore.open(file)
  expect([again.getSetting('lost'), again.getSetting('kept')]).toEqual([undefined, 1])
  again.close()
})

it('reports an event that could not be committed', async () => {
  const file = newFile()
  const store = await SqliteStore.open(file)
  const raw = new DatabaseSync(file)
  raw.exec(`
    CREATE TABLE missing (id INTEGER PRIMARY KEY);
    CREATE TABLE broken (id INTEGER REFERENCES missing (id) DEFERRABLE INITIALLY DEFERRED);
    CREATE TRIGGER fails_at_commit AFTER INSERT ON events BEGIN INSERT INTO broken VALUES (1); END;
  `)
  raw.close()
  expect(() => store.appendEvent('t', 'error', { message: '' })).toThrow('constraint failed')
  store.close()
})

it('finds tasks by their place, state and age', async () => {
  const store = await newStore()
  const later = '2026-01-02T00:00:00.000Z'
  store.insertTask(sampleTask('a'))
  store.insertTask(sampleTask('b', { createdAt: later }))
  store.insertTask(sampleTask('c', { createdAt: later, state: 'paused' }))
  store.insertTask(sampleTask('child', { rootId: 'a', parentId: 'a', createdAt: later }))
  store.insertTask(sampleTask('grandchild', { rootId: 'a', parentId: 'child', createdAt: later }))
  const ids = (filter: Parameters<typeof store.listTasks>[0]) => store.listTasks(filter).map(({ id }) => id)
  expect(ids({ limit: 0 })).toEqual(['grandchild', 'child', 'c', 'b', 'a'])
  expect(ids({ parentId: null, limit: 2.7 })).toEqual(['c', 'b'])
  expect(ids({ parentId: 'a' })).toEqual(['child'])
  expect(ids({ rootId: 'a' })).toEqual(['grandchild', 'child', 'a'])
  expect(ids({ states: ['paused', 'running'], agentId: 'operator' })).toEqual(['c'])
  store.close()
})

it('lists tasks as they are now, without what only the model needs', async () => {
  const store = await newStore()
  const { systemPrompt, toolSpecs, pendingNotes, ...shown } = sampleTask('t', { systemPrompt: '“Work.”' })
  store.insertTask(sampleTask('t', { systemPrompt }))
  expect(store.listTaskSummaries()).toEqual([shown])
  const { updatedAt } = store.updateTask('t', { title: 'A “new” one' })
  expect(store.listTaskSummaries({ limit: 1 })).toEqual([{ ...shown, title: 'A “new” one', updatedAt }])
  store.close()
})

it('knows what a task has delegated, also when that is taken back', async () => {
  const store = await newStore()
  const ids = () => store.delegatedTasks('top').map(({ id }) => id)
  store.insertTask(sampleTask('top'))
  expect(ids()).toEqual([])
  store.insertTask(sampleTask('a', { parentId: 'top', createdAt: '2026-01-01T00:00:00.000Z' }))
  expect(ids()).toEqual(['a'])
  const failing = () => {
    store.insertTask(sampleTask('b', { parentId: 'top', createdAt: '2026-01-02T00:00:00.000Z' }))
    expect(ids()).toEqual(['b', 'a'])
    throw new Error('Taken back.')
  }
  expect(() => store.transaction(failing)).toThrow('Taken back.')
  expect(ids()).toEqual(['a'])
  store.close()
})

it('numbers messages from 0, events and calls from 1', async () => {
  const store = await newStore()
  expect(store.appendMessage('t', { role: 'user', content: [] })).toBe(0)
  expect(store.appendEvent('t', 'error', { message: 'x' })).toMatchObject({ seq: 1, data: { message: 'x' } })
  expect(store.appendEvent('t', 'error', { message: '' }).seq).toBe(2)
  expect(store.appendEvent('u', 'error', { message: '' }).seq).toBe(1)
  expect(store.listEvents('t', 1).map(({ seq }) => seq)).toEqual([2])
  expect(store.nextToolCallSeq('t')).toBe(1)
  store.insertToolCall(sampleCall('tc4', { taskId: 't', seq: 4 }))
  expect(store.nextToolCallSeq('t')).toBe(5)
  store.close()
})

it('tells the events of a task and its helpers as they came, also when the clock is set back', async () => {
  const store = await newStore()
  onTestFinished(() => void vi.useRealTimers())
  store.insertTask(sampleTask('t'))
  store.insertTask(sampleTask('helper', { rootId: 't', parentId: 't' }))
  for (const [hour, taskId] of ['t', 'helper', 't'].entries()) {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 0, 1, 12 - hour) })
    store.appendEvent(taskId, 'error', { message: `${hour}` })
  }
  expect(store.listFamilyEvents('t', ['error']).map(({ data }) => data)).toEqual(
    ['0', '1', '2'].map(message => ({ message })),
  )
  store.close()
})

it('finds the calls of one turn, however many there are and came since', async () => {
  const store = await newStore()
  for (let seq = 1; seq <= 60; seq++) {
    store.insertToolCall(sampleCall(`tc${seq}`, { taskId: 't', seq, messageSeq: seq <= 20 ? 3 : 3 + seq }))
  }
  expect(store.listTurnCalls('t', 3).map(({ seq }) => seq)).toEqual(
    Array.from({ length: 20 }, (_, i) => i + 1),
  )
  expect(store.listTurnCalls('t', 63).map(({ seq }) => seq)).toEqual([60])
  expect(store.listTurnCalls('t', 99)).toEqual([])
  store.close()
})

it('sums what was spent since a time', async () => {
  const store = await newStore()
  const spend = (at: string, agentId: string, amountUsd: number) =>
    store.addUsage({ id: at, at, taskId: null, agentId, category: 'model', amountUsd, detail: {} })
  spend('2026-01-01T09:00:00.000Z', 'operator', 1)
  spend('2026-01-01T10:00:00.000Z', 'operator', 2)
  spend('2026-01-01T11:00:00.000Z', 'other', 4)
  const since = '2026-01-01T10:00:00.000Z'
  expect(store.sumUsage({ since })).toBe(6)
  expect(store.sumUsage({ since, agentId: 'operator', category: 'model' })).toBe(2)
  expect(store.sumUsage({ since: '2027' })).toBe(0)
  spend('2026-01-01T09:30:00.000Z', 'operator', 8)
  spend('2026-01-01T12:00:00.000Z', 'operator', 16)
  expect(store.sumUsage({ since })).toBe(22)
  expect(store.sumUsage({ since, agentId: 'operator', category: 'model' })).toBe(18)
  store.close()
})

it('keeps a record in its place when it is written again', async () => {
  const store = await newStore()
  const createdAt = '2026-01-01T00:00:00.000Z'
  const first: Schedule = {
    id: 'a',
    name: 'First',
    prompt: 'Sort the invoices.',
    cron: '@daily',
    missed: 'skip',
    agentId: 'operator',
    autonomy: 'guided',
    budgetUsd: null,
    successCriteria: [],
    enabled: true,
    testTaskId: null,
    testPassedAt: null,
    checkedThrough: null,
    createdAt,
    updatedAt: createdAt,
  }
  const second = { ...first, id: 'b' }
  const changed = { ...first, createdAt: '2027', name: 'Changed' }
  for (const schedule of [first, second, changed]) store.upsertSchedule(schedule)
  expect(store.listSchedules()).toEqual([changed, second])

  const run = { scheduledFor: null, outcome: 'started', taskId: null, missedCount: 0, detail: '' } as const
  for (const id of ['r2', 'r1'])
    store.insertScheduleRun({ id, scheduleId: 'a', decidedAt: createdAt, ...run })
  expect(store.listScheduleRuns('a', 1)).toMatchObject([{ id: 'r1' }])
  store.deleteSchedule('a')
  expect([store.getSchedule('a'), store.listScheduleRuns('a')]).toEqual([null, []])
  store.close()
})

it('tells private memories from shared ones', async () => {
  const store = await newStore()
  const memory = { text: 'Invoices are PDF.', sourceTaskId: 'task', createdAt: '2026-01-01T00:00:00.000Z' }
  store.insertMemory({ id: 'm1', agentId: 'a', ...memory })
  store.insertMemory({ id: 'm2', agentId: 'a', ...memory })
  store.insertMemory({ id: 'm3', agentId: null, ...memory })
  expect(store.listMemories({ agentId: 'a' }).map(({ id }) => id)).toEqual(['m2', 'm1'])
  expect(store.listMemories({ agentId: 'a', limit: 0 })).toHaveLength(1)
  expect(store.updateMemory('m1', { agentId: null })).toEqual({ id: 'm1', agentId: null, ...memory })
  expect(store.listMemories({}).map(({ id }) => id)).toEqual(['m3', 'm1'])
  store.close()
})

it('refuses to delete the built-in agent', async () => {
  const store = await newStore()
  store.upsertAgent(createDefaultOperatorAgent('2026-01-01T00:00:00.000Z'))
  expect(() => store.deleteAgent('operator')).toThrow('Built-in agents cannot be deleted.')
  expect(store.listAgents()).toHaveLength(1)
  store.close()
})

it('deletes observations by day, or all of them with their space in the file', async () => {
  const file = newFile()
  const store = await SqliteStore.open(file)
  const days = ['2026-02-28', '2026-03-01', '2026-03-02']
  for (const day of days) store.addObservation({ id: day, day, data: `of ${day}`.repeat(80_000) })
  expect(store.deleteObservationsBefore('2026-03-01')).toBe(1)
  store.checkpointAfter(1)
  store.setSetting('any', 1)
  expect(readFileSync(file, 'utf8')).not.toContain('of 2026-02-28')
  expect(store.listObservations().map(({ day }) => day)).toEqual(days.slice(1))
  expect(store.deleteAllObservations()).toBe(2)
  expect(statSync(file).size).toBeLessThan(1_000_000)
  store.close()
})
