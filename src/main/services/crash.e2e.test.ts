import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { buildMain } from '../../../scripts/buildMain.mjs'
import type { Records, StartReport } from './testing/coreProcess.ts'

const root = fileURLToPath(new URL('../../..', import.meta.url))
const running = new Set<ChildProcess>()
let folder: string
let program: string

/** One file, within reach of the installed packages. */
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-crash-'))
  mkdirSync(join(root, '.setup'), { recursive: true })
  program = mkdtempSync(join(root, '.setup/core-'))
  await buildMain(fileURLToPath(new URL('./testing/coreProcess.ts', import.meta.url)), program)
})
afterAll(() => {
  for (const child of running) child.kill('SIGKILL')
  for (const path of [folder, program]) rmSync(path, { recursive: true, force: true })
})

interface Run {
  /** Nothing when it was killed while it started. */
  readonly report: StartReport | undefined
  /** The ids of the calls that it announced as done. */
  readonly done: readonly string[]
}

/** Starts the core on a data folder and kills it somewhere in its first steps, or while it starts. */
async function runUntilKilled(userData: string, duringStart: boolean): Promise<Run> {
  const child = spawn(process.execPath, [join(program, 'main.js'), userData, marksOf(userData)], {
    env: { ...process.env, VELMORA_TEST_MODEL: 'steps' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  running.add(child)
  const ended = once(child, 'exit')
  const killWithin = (ms: number) => void delay(Math.random() * ms).then(() => child.kill('SIGKILL'))
  if (duringStart) killWithin(500)
  const steps = 1 + Math.floor(Math.random() * 25)
  const lines: string[] = []
  for await (const line of createInterface({ input: child.stdout })) {
    if (lines.push(line) === steps) killWithin(15)
  }
  const [code] = await ended
  running.delete(child)
  if (code !== null) throw new Error(`The core ended by itself with code ${code}.`)
  const [report, ...done] = lines
  return { report: report === undefined ? undefined : JSON.parse(report), done }
}

const marksOf = (userData: string) => `${userData}.marks`

test.concurrent.each(['a', 'b', 'c'])(
  'ten kills in the middle of work lose no step and repeat none (%s)',
  async name => {
    const userData = join(folder, name)
    const done: string[] = []
    let marks: readonly string[] = []
    writeFileSync(marksOf(userData), '')
    for (let kill = 0; kill <= 10; kill++) {
      const { report, done: doneNow } = await runUntilKilled(userData, kill % 4 === 3)
      if (report) {
        const { found, settled } = report
        const recorded = new Map(found.calls.map(call => [call.id, call.state]))
        expect(done.filter(id => recorded.get(id) !== 'succeeded')).toEqual([])
        const started = found.calls.filter(({ state }) =>
          ['executing', 'uncertain', 'succeeded'].includes(state),
        )
        const known = new Set(started.map(({ mark }) => mark))
        expect(marks.filter(mark => !known.has(mark))).toEqual([])
        for (const [index, task] of found.tasks.entries())
          expect(settled.tasks[index]).toEqual(afterRestart(task, found))
        // Queued tasks may have begun calls of their own by now; those that were cut off are settled.
        const cutOff = new Set(found.calls.filter(({ state }) => state === 'executing').map(({ id }) => id))
        expect(settled.calls.filter(({ id, state }) => cutOff.has(id) && state === 'executing')).toEqual([])
      }
      done.push(...doneNow)
      marks = readFileSync(marksOf(userData), 'utf8').split('\n').filter(Boolean)
      expect(new Set(marks).size).toBe(marks.length)
    }
    expect(done.length).toBeGreaterThan(10)
  },
)

/** What a start makes of a task: work that was cut off waits for the user, queued work begins. */
function afterRestart(task: Records['tasks'][number], { calls }: Records): unknown {
  if (task.state === 'queued') return { ...task, state: expect.stringMatching(/^(queued|planning|running)$/) }
  if (task.state !== 'planning' && task.state !== 'running') return task
  const unsure = calls.some(call => call.taskId === task.id && call.state === 'executing')
  return { ...task, state: 'paused', pauseReason: unsure ? 'recovery_needed' : 'app_restarted' }
}
