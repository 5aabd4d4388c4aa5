import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { performance } from 'node:perf_hooks'
import type { TranscriptView } from '../../agent/transcript.ts'
import { openNodeSqlite, type SqlParameter, type StoreDriver } from '../../store/driver.ts'
import { testTool } from '../../testing/testTools.ts'
import { call, finish, openEngine } from './openEngine.ts'

const CALLS = 1_000

/** What the store told its driver to write in one turn. */
type Writes = (readonly [sql: string, parameters?: readonly SqlParameter[]])[]

/**
 * A program that prints how long each turn of one task took, in milliseconds, and then how long the database alone
 * takes to write the same records.
 */
// Node.js goes on compiling the engine for some thousand calls.
for (let warming = 0; warming < 5; warming++) await timeTurns()
const { writes } = await timeTurns(true)
await timeWrites(writes)
process.stdout.write(JSON.stringify({ turns: (await timeTurns()).turns, bare: await timeWrites(writes) }))

async function timeTurns(isNoting = false): Promise<{ turns: number[]; writes: Writes[] }> {
  const turns: number[] = []
  const writes: Writes[] = [[]]
  let last = 0
  const script = (view: TranscriptView, step: number) => {
    const now = performance.now()
    if (step > 0) turns.push(now - last)
    last = now
    writes.push([])
    return step < CALLS ? call('tool_0', { step }) : finish('Done.')(view)
  }
  const tools = Array.from({ length: 30 }, (_, i) =>
    testTool(`tool_${i}`, {
      description: 'Reads or changes something on this computer and tells what it found. '.repeat(6),
      inputSchema: { type: 'object', properties: { step: { type: 'number', description: 'Which step.' } } },
    }),
  )
  const folder = mkdtempSync(join(tmpdir(), 'velmora-calls-'))
  const file = await openNodeSqlite(join(folder, 'velmora.db'))
  const driver = isNoting ? noting(file, writes) : file
  const { engine, store, close } = await openEngine({ script, tools, driver })
  const budget = { maxCostUsd: 1, maxSteps: CALLS + 10, maxDurationMs: 600_000 }
  const { id } = engine.createTask({ intent: 'Call tools', budget })
  await engine.idle()
  const task = store.getTask(id)
  await close()
  rmSync(folder, { recursive: true, force: true })
  if (task?.state !== 'completed') throw new Error(`The task did not complete: ${task?.stateReason}`)
  return { turns, writes }
}

function noting(driver: StoreDriver, turns: Writes[]): StoreDriver {
  const note = (...write: Writes[number]) => turns.at(-1)?.push(write)
  return {
    ...driver,
    exec(sql) {
      note(sql)
      driver.exec(sql)
    },
    prepare(sql) {
      const statement = driver.prepare(sql)
      return {
        get: (...parameters) => statement.get(...parameters),
        all: (...parameters) => statement.all(...parameters),
        run(...parameters) {
          // The store goes on using the bytes of a long text.
          note(
            sql,
            parameters.map(value => (value instanceof Uint8Array ? value.slice() : value)),
          )
          return statement.run(...parameters)
        },
      }
    },
  }
}

async function timeWrites([before = [], ...turns]: readonly Writes[]): Promise<number[]> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-writes-'))
  const driver = await openNodeSqlite(join(folder, 'velmora.db'))
  const statements = new Map<string, ReturnType<StoreDriver['prepare']>>()
  const write = (writes: Writes) => {
    for (const [sql, parameters] of writes) {
      if (!parameters) driver.exec(sql)
      else {
        const statement = statements.get(sql) ?? driver.prepare(sql)
        statements.set(sql, statement)
        statement.run(...parameters)
      }
    }
  }
  write(before)
  const times = turns.slice(0, CALLS).map(writes => {
    const start = performance.now()
    write(writes)
    return performance.now() - start
  })
  driver.close()
  rmSync(folder, { recursive: true, force: true })
  return times
}
