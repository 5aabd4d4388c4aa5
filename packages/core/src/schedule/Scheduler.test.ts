import { expect, it, onTestFinished, test, vi } from 'vitest'
import { specialist } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import type { Verification } from '../types/task.ts'
import type { MissedPolicy, SchedulerEvent } from './records.ts'
import { Scheduler } from './Scheduler.ts'

const DAILY = { name: 'Morning  summary', prompt: 'Summarise Downloads', cron: '0 8 * * *' }
const at = (day: number, hour: number, minute = 0) => new Date(2026, 5, day, hour, minute)

/** A scheduler at 10:00 on 1 June, and tasks that end as the test says. */
async function open() {
  const clock = { time: at(1, 10), now: () => clock.time }
  const { engine, store } = await testEngine({ clock, agents: [specialist('writer')] })
  // Its tasks stay queued until `end`.
  await engine.shutdown()
  const scheduler = new Scheduler({ store, engine, clock })
  const end = (taskId: string | null | undefined, verification: Verification = 'unverified') => {
    const result = { summary: 'Done.', verification, evidence: [] }
    const [task] = store.listTasks().filter(({ id }) => id === taskId)
    if (!task) throw new Error('There is no such task.')
    store.transaction(() => {
      store.updateTask(task.id, { state: 'completed', result, endedAt: clock.time.toISOString() })
    })
  }
  /** A schedule that passed its test run and is on. */
  const turnedOn = (missed: MissedPolicy = 'skip') => {
    const { id } = scheduler.create({ ...DAILY, missed })
    end(scheduler.testRun(id).task.id)
    return scheduler.setEnabled(id, true)
  }
  const runs = (id: string) =>
    scheduler.runs(id).map(({ outcome, scheduledFor, missedCount, detail, taskId }) => ({
      outcome,
      for: scheduledFor && new Date(scheduledFor).toString().slice(4, 21),
      missedCount,
      detail,
      started: taskId !== null,
    }))
  return { clock, engine, store, scheduler, end, turnedOn, runs }
}

it('lets a schedule be turned on only after one test run of what it does now', async () => {
  const { scheduler, store, end } = await open()
  const { id, ...created } = scheduler.create(DAILY)
  expect(created).toMatchObject({
    name: 'Morning summary',
    description: 'Every day at 08:00',
    enabled: false,
    nextRunAt: null,
    test: { state: 'none', detail: 'Not tested yet.' },
  })
  const turnOn = () => scheduler.setEnabled(id, true)
  expect(turnOn).toThrow('Run a test first')

  const first = scheduler.testRun(id)
  expect(first.task).toMatchObject({ title: 'Morning summary (test run)', state: 'queued' })
  expect(first.schedule.test).toMatchObject({ state: 'running', detail: 'Test run is queued.' })
  store.transaction(() => store.updateTask(first.task.id, { state: 'paused' }))
  expect(scheduler.get(id)?.test).toMatchObject({ state: 'running', isPaused: true })
  expect(() => scheduler.testRun(id)).toThrow('A test run of this schedule is already in progress.')
  end(first.task.id, 'failed')
  expect(scheduler.get(id)?.test.detail).toBe('The test run could not show its work was done.')
  expect(turnOn).toThrow('Run a test first')

  end(scheduler.testRun(id).task.id)
  expect(turnOn()).toMatchObject({ enabled: true, nextRunAt: at(2, 8).toISOString() })
  // When it runs is no part of what it does.
  expect(scheduler.update(id, { cron: '0 9 * * *', missed: 'run_once' })).toMatchObject({ enabled: true })
  expect(scheduler.update(id, { budgetUsd: 1 })).toMatchObject({ enabled: false, test: { state: 'none' } })
})

test.each<[patch: object, sentence: string]>([
  [{ name: ' ' }, 'Give the schedule a name.'],
  [{ prompt: '' }, 'Say what each run should do.'],
  [{ cron: '0 8 * *' }, 'A schedule needs 5 fields'],
  [{ cron: '0 0 31 2 *' }, 'This timetable never runs.'],
  [{ agentId: 'nobody' }, 'Unknown agent "nobody".'],
  [{ budgetUsd: 0 }, 'The per-run budget must be between $0 and $100.'],
])('refuses %o', async (patch, sentence) => {
  const { scheduler } = await open()
  expect(() => scheduler.create({ ...DAILY, ...patch })).toThrow(sentence)
  expect(scheduler.list()).toEqual([])
})

const MISSED_3 = `3 runs fell due while Velmora was not running or the computer was asleep (from ${at(2, 8).toISOString()}).`
const MISSED_1 = '1 run fell due while Velmora was not running or the computer was asleep.'

test.each<[policy: MissedPolicy, now: Date, runs: object[]]>([
  ['skip', at(2, 8, 2), [{ outcome: 'started', detail: 'On time.', started: true }]],
  [
    'skip',
    at(3, 8, 1),
    [
      { outcome: 'started', for: 'Jun 03 2026 08:00', started: true },
      { outcome: 'missed_skipped', for: 'Jun 02 2026 08:00', detail: expect.stringContaining(MISSED_1) },
    ],
  ],
  [
    'run_once',
    at(3, 8, 1),
    [{ outcome: 'started', missedCount: 1, detail: 'On time. It also covers 1 missed run.' }],
  ],
  [
    'skip',
    at(4, 9),
    [
      {
        outcome: 'missed_skipped',
        for: 'Jun 04 2026 08:00',
        missedCount: 2,
        detail: `${MISSED_3} Skipped, as this schedule is set to.`,
        started: false,
      },
    ],
  ],
  [
    'run_once',
    at(4, 9),
    [
      {
        outcome: 'missed_run',
        for: 'Jun 04 2026 08:00',
        missedCount: 2,
        detail: `${MISSED_3} Running once now, as this schedule is set to.`,
        started: true,
      },
    ],
  ],
  // The clock was set back.
  ['skip', at(1, 7), []],
])('set to "%s" and looked at on %s, decides about what fell due', async (policy, now, expected) => {
  const { scheduler, clock, turnedOn, runs } = await open()
  const { id } = turnedOn(policy)
  clock.time = now
  scheduler.tick()
  scheduler.tick()
  expect(runs(id)).toMatchObject([...expected, { outcome: 'test' }])
})

const IN_2035 = new Date(2035, 0, 1, 12)

it.each([
  ['behind', [at(2, 8), at(1, 12), at(2, 8, 1)], ['Jun 02']],
  ['ahead', [at(4, 8), at(1, 12), at(2, 8), at(3, 8), at(4, 8)], ['Jun 04', 'Jun 02', 'Jun 03']],
  ['behind after a catch-up', [at(4, 9), at(4, 7), at(4, 8), at(4, 9)], ['Jun 04']],
  ['at 1970, then right, then behind', [at(4, 9), new Date(0), at(4, 9, 5), at(4, 7)], ['Jun 04']],
  ['years ahead, and again', [IN_2035, at(1, 12), at(2, 8), IN_2035, at(3, 9)], ['Jun 02', 'Jun 03']],
] as const)(
  'starts no time twice and leaves none out when the clock was %s',
  async (_, moments, expected) => {
    const { scheduler, clock, turnedOn, runs, end } = await open()
    const { id } = turnedOn('run_once')
    for (const moment of moments) {
      clock.time = moment
      scheduler.tick()
      const task = scheduler.get(id)?.lastTask
      if (task) end(task.id)
    }
    const started = runs(id).filter(run => run.started && run.outcome !== 'test')
    const days = started.map(run => run.for?.slice(0, 6))
    expect(days.sort()).toEqual([...expected].sort())
  },
)

const MINUTE = 60_000
const WRONG_CLOCKS = {
  'at 1970': (_, awake) => awake,
  'at 2015': (_, awake) => Date.UTC(2015, 0, 1) + awake,
  'two hours behind': time => time - 120 * MINUTE,
  'two hours ahead': time => time + 120 * MINUTE,
  'years ahead': time => time + 9 * 365 * 24 * 60 * MINUTE,
} satisfies Record<string, (time: number, awake: number) => number>

test.each<[name: keyof typeof WRONG_CLOCKS, minutes: number]>([
  ['at 1970', 1],
  ['at 1970', 60],
  ['at 2015', 1],
  ['at 2015', 60],
  ['two hours behind', 1],
  ['two hours behind', 60],
  ['two hours ahead', 1],
  ['two hours ahead', 60],
  ['years ahead', 1],
  ['years ahead', 60],
])('repeats and loses no run when each start finds the clock %s for %i min', async (name, minutes) => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { clock, store, engine, end, turnedOn } = await open()
  turnedOn('run_once')
  /** How many runs start while the computer is on. */
  const startsWhileOn = (day: number, from: number, to: number) => {
    const scheduler = new Scheduler({ store, engine, clock })
    const tasks = store.listTasks().length
    const start = at(day, from).getTime()
    for (let time = start; time < at(day, to).getTime(); time += MINUTE / 2) {
      const awake = time - start
      clock.time = new Date(awake < minutes * MINUTE ? WRONG_CLOCKS[name](time, awake) : time)
      if (awake === 0) scheduler.start()
      else vi.advanceTimersByTime(MINUTE / 2)
      for (const task of store.listTasks({ states: ['queued'] })) end(task.id)
    }
    scheduler.stop()
    return store.listTasks().length - tasks
  }
  expect([
    startsWhileOn(2, 6, 10),
    startsWhileOn(2, 11, 14),
    startsWhileOn(2, 15, 18),
    // Missed, and made up for.
    startsWhileOn(3, 11, 14),
    startsWhileOn(3, 15, 18),
    startsWhileOn(4, 6, 10),
  ]).toEqual([1, 0, 0, 1, 0, 1])
})

it('ends a paused run when the next one is due, and never skips that one for it', async () => {
  const { scheduler, engine, store, clock, turnedOn, runs } = await open()
  const { id } = turnedOn()
  clock.time = at(2, 8)
  scheduler.tick()
  const paused = scheduler.get(id)?.lastTask?.id ?? ''
  engine.pauseTask(paused)
  expect(scheduler.get(id)?.lastTask).toMatchObject({
    state: 'paused',
    stateReason: 'Paused by you.',
    cause: { kind: 'paused_by_user' },
  })
  clock.time = at(3, 8)
  scheduler.tick()
  expect(runs(id)).toMatchObject([{ outcome: 'started' }, { outcome: 'interrupted' }, { outcome: 'test' }])
  expect(store.getTask(paused)?.state).toBe('cancelled')
})

it('lets no paused run go on by itself once its schedule is off', async () => {
  const { scheduler, store, clock, turnedOn } = await open()
  const { id } = turnedOn()
  clock.time = at(2, 8)
  scheduler.tick()
  const run = scheduler.get(id)?.lastTask?.id ?? ''
  store.updateTask(run, { state: 'paused', passingReason: 'network' })
  scheduler.update(id, { name: 'Summary' })
  expect(store.getTask(run)?.passingReason).toBe('network')
  scheduler.setEnabled(id, false)
  expect(store.getTask(run)).toMatchObject({ cause: { kind: 'schedule_off' }, passingReason: null })
})

it('lets a specialist who only looks and drafts do no more than that', async () => {
  const { scheduler, store } = await open()
  store.upsertAgent(specialist('drafter', { autonomy: 'suggest' }))
  const { id, runAutonomy } = scheduler.create({ ...DAILY, agentId: 'drafter', autonomy: 'guided' })
  expect([runAutonomy, scheduler.testRun(id).task.autonomy]).toEqual(['suggest', 'suggest'])
})

it('records why a run did not start', async () => {
  const { scheduler, engine, store, clock, turnedOn, runs } = await open()
  const { id } = turnedOn()
  const tickOn = (day: number) => {
    clock.time = at(day, 8)
    scheduler.tick()
    return runs(id)[0]
  }
  expect(tickOn(2)).toMatchObject({ outcome: 'started' })
  const [task] = store.listTasks({ states: ['queued'] })
  store.updateTask(task?.id ?? '', { state: 'awaiting_approval' })
  expect(tickOn(3)).toMatchObject({
    outcome: 'skipped_overlap',
    detail: 'Not started: the previous run ("Morning summary") is still awaiting approval.',
  })
  const operator = store.getAgent('operator')
  if (operator) store.upsertAgent({ ...operator, enabled: false })
  expect(tickOn(4)).toMatchObject({ outcome: 'skipped_unavailable' })
  engine.setAutomationEnabled(false, 'test')
  expect(tickOn(5)).toMatchObject({ outcome: 'skipped_automation_off', started: false })

  const stored = store.getSchedule(id)
  if (stored) store.upsertSchedule({ ...stored, cron: 'soon' })
  expect(tickOn(6)).toMatchObject({ outcome: 'failed', detail: expect.stringContaining('Turned off: A sch') })
  expect(scheduler.get(id)).toMatchObject({ enabled: false, description: 'soon' })
})

it('stores a decision whole or not at all, and tells of it only then', async () => {
  const { scheduler, store, clock, turnedOn, runs } = await open()
  const { id } = turnedOn()
  const heard: string[] = []
  scheduler.subscribe((event: SchedulerEvent) => heard.push(event.type))
  clock.time = at(2, 8)
  const insert = store.insertScheduleRun
  store.insertScheduleRun = () => {
    throw new Error('The disk is full.')
  }
  scheduler.tick()
  expect(store.listTasks({ states: ['queued'] })).toEqual([])
  expect(heard).toEqual([])

  store.insertScheduleRun = insert
  scheduler.tick()
  expect(runs(id)).toMatchObject([{ outcome: 'started' }, { outcome: 'test' }])
  expect(heard).toEqual(['schedule.updated', 'schedule.run'])

  scheduler.remove(id)
  expect(scheduler.runs(id)).toEqual([])
  expect(() => scheduler.remove(id)).toThrow('That schedule no longer exists.')
})

test.each([
  ['0 8 1 * *', 12],
  ['0 8,20 * * *', 730],
])('runs "%s" once for each time of a year, also on journeys both ways', async (cron, count) => {
  const zone = process.env.TZ
  onTestFinished(() => {
    if (zone === undefined) delete process.env.TZ
    else process.env.TZ = zone
  })
  const journeys = [
    ['2026-02-01T12:00Z', 'America/New_York'],
    ['2026-03-01T23:00Z', 'Europe/Berlin'],
    ['2026-07-01T06:30Z', 'Europe/London'],
    ['2026-09-01T06:30Z', 'Asia/Tokyo'],
    ['2026-10-05T03:00Z', 'Europe/Berlin'],
  ] as const
  process.env.TZ = 'Europe/Berlin'
  const { clock, scheduler, store, end } = await open()
  clock.time = new Date('2025-12-31T22:00Z')
  const { id } = scheduler.create({ ...DAILY, cron, missed: 'run_once' })
  end(scheduler.testRun(id).task.id)
  scheduler.setEnabled(id, true)
  const last = Date.parse('2026-12-31T22:00Z')
  for (let time = clock.time.getTime(); time <= last; time += 1_800_000) {
    clock.time = new Date(time)
    process.env.TZ = journeys.findLast(([from]) => Date.parse(from) <= time)?.[1] ?? 'Europe/Berlin'
    // The computer sleeps over the weekend.
    if ([0, 6].includes(clock.time.getDay())) continue
    scheduler.tick()
    const [run] = store.listScheduleRuns(id, 1)
    if (run?.decidedAt !== clock.time.toISOString() || run.outcome === 'test') continue
    end(run.taskId)
  }
  const runs = store.listScheduleRuns(id, 1000).filter(({ outcome }) => outcome !== 'test')
  expect(new Set(runs.map(({ localTime }) => localTime)).size).toBe(runs.length)
  expect(runs.reduce((sum, { missedCount }) => sum + 1 + missedCount, 0)).toBe(count)
})

it('says that the disk is full when a run is due, and afterwards why it was missed', async () => {
  const { scheduler, store, clock, turnedOn, runs } = await open()
  const { id } = turnedOn()
  const heard: string[] = []
  scheduler.subscribe((event: SchedulerEvent) => heard.push(event.type))
  const insert = store.insertScheduleRun
  store.insertScheduleRun = () => {
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
  }
  for (const minute of [0, 1, 2]) {
    clock.time = at(2, 8, minute)
    scheduler.tick()
  }
  expect(heard).toEqual(['schedule.stuck'])
  expect(scheduler.get(id)).toMatchObject({ isStuck: true })
  store.insertScheduleRun = insert
  clock.time = at(2, 11)
  scheduler.tick()
  expect(runs(id)[0]).toMatchObject({
    outcome: 'missed_skipped',
    detail: expect.stringContaining('while nothing could be saved because the disk was full'),
  })
  expect(scheduler.get(id)).toMatchObject({ isStuck: false })
})
