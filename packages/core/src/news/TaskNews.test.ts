import { expect, onTestFinished, test, vi } from 'vitest'
import { sampleApproval, sampleTask } from '../testing/records.ts'
import type { EngineEvent } from '../types/events.ts'
import type { Task, TaskState } from '../types/task.ts'
import { TaskNews } from './TaskNews.ts'

function listen() {
  const told: string[] = []
  const news = new TaskNews(item => told.push('task' in item ? `${item.kind} ${item.task.id}` : item.kind))
  onTestFinished(() => news.stop())
  const handle = (...events: readonly EngineEvent[]) => {
    for (const event of events) news.handle(event)
    return told.splice(0)
  }
  return { news, handle }
}

const updated = (id: string, given: Partial<Task>): EngineEvent => ({
  type: 'task.updated',
  task: sampleTask(id, given),
})

test('only what is new is told', () => {
  const { news, handle } = listen()
  news.seed([sampleTask('known', { state: 'running' })])
  const approval = (id: string): EngineEvent => ({
    type: 'approval.updated',
    approval: sampleApproval({ id }),
  })
  expect(handle(approval('a'), approval('a'), approval('b'))).toEqual(['approval', 'approval'])
  const states: readonly TaskState[] = ['queued', 'running', 'awaiting_approval', 'running', 'completed']
  expect(handle(...states.map(state => updated('a', { state })))).toEqual(['started a', 'finished a'])
  expect(handle(updated('known', { state: 'failed' }), updated('old', { state: 'completed' }))).toEqual([
    'failed known',
  ])
})

test('a pause is told when it needs the user, or when what should pass by itself lasts', () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const { handle } = listen()
  handle(updated('a', { state: 'running' }))
  const paused = (pauseReason: string, passingReason: Task['passingReason'] = null) =>
    handle(updated('a', { state: 'running' }), updated('a', { state: 'paused', pauseReason, passingReason }))
  expect(paused('user')).toEqual([])
  expect(paused('budget')).toEqual(['blocked a'])
  expect(paused('error', 'network')).toEqual([])
  vi.advanceTimersByTime(60_000)
  expect(paused('error', 'network')).toEqual([])
  vi.advanceTimersByTime(60_000)
  expect(handle()).toEqual([])
  vi.advanceTimersByTime(60_000)
  expect(handle()).toEqual(['blocked a'])
})

test('a model that is off is told once a day, whichever schedules it keeps from running', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { handle } = listen()
  const off = { state: 'paused', pauseReason: 'error', passingReason: 'model_off' } as const
  const run = (id: string, scheduleId: string) => {
    const origin = { kind: 'schedule', scheduleId } as const
    return handle(updated(id, { state: 'queued', origin }), updated(id, { ...off, origin }))
  }
  for (const day of [1, 2]) {
    vi.setSystemTime(new Date(2026, 5, day, 8))
    expect([run(`news ${day}`, 'news'), run(`backup ${day}`, 'backup')]).toEqual([
      [`blocked news ${day}`],
      [],
    ])
  }
})

test('the runs of one schedule are told of once, until one is done', () => {
  const { handle } = listen()
  const run = (id: string, ...states: TaskState[]) => {
    const origin = { kind: 'schedule', scheduleId: 'daily' } as const
    return handle(...states.map(state => updated(id, { state, origin, pauseReason: 'budget' })))
  }
  expect(run('monday', 'running', 'paused')).toEqual(['started monday', 'blocked monday'])
  expect(run('tuesday', 'running', 'paused')).toEqual(['started tuesday'])
  expect(run('wednesday', 'running', 'completed', 'paused')).toEqual([
    'started wednesday',
    'finished wednesday',
    'blocked wednesday',
  ])
})
