import type { AppEvent } from '../../src/shared/bridge/index.ts'
import type { Route } from '../../src/shared/route.ts'
import type { Report } from '../../test/support/benchmark.ts'
import { openApp, type TestApp } from '../testing/app.ts'
import { launchBrowser, preparePage } from '../testing/browser.ts'
import { buildPages } from '../testing/pages.ts'
import { manyTasks, sampleEvent, sampleToolCall } from '../testing/samples.ts'
import { scriptClock } from '../testing/scriptClock.ts'

const EVENTS_A_SECOND = 20
const SECONDS = 6
const TASKS = manyTasks(300)
const RUNNING = TASKS.filter(task => task.state === 'running').slice(0, 4)
const ROUTES: readonly Route[] = [
  { view: 'home' },
  { view: 'now' },
  { view: 'done' },
  { view: 'task', taskId: RUNNING[0]?.id ?? '' },
]

/** How much of a processor core the page takes while tasks are at work. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  const { page } = await preparePage(browser, pages, { realClock: true })
  const detail = {
    agentName: 'Velmora',
    toolCalls: [],
    approvals: [],
    events: [],
    subtasks: [],
    earlier: [],
    followUps: [],
  }
  const app = await openApp(page, {
    answers: {
      listTasks: () => TASKS,
      getTaskDetail: id => {
        const task = TASKS.find(candidate => candidate.id === id)
        return task ? { task, ...detail } : null
      },
    },
  })
  for (const route of ROUTES) {
    await app.go(route)
    await page.waitForTimeout(500)
    const { share, slowest } = await load(app)
    report({
      name: `${route.view}: scripts at ${EVENTS_A_SECOND} events a second, 300 tasks`,
      value: `${(share * 100).toFixed(1)} %`,
      against: 'at most 10 % of one core',
    })
    report({
      name: `${route.view}: slowest event`,
      value: `${slowest.toFixed(1)} ms`,
      against: 'at most 8 ms',
    })
  }
  await browser.close()
}

async function load(app: TestApp): Promise<{ readonly share: number; readonly slowest: number }> {
  const scripts = await scriptClock(app.page)
  const first = await scripts()
  let last = first
  let slowest = 0
  for (const event of workingEvents()) {
    const pause = app.page.waitForTimeout(1000 / EVENTS_A_SECOND)
    await app.send(event)
    await pause
    const now = await scripts()
    slowest = Math.max(slowest, now - last)
    last = now
  }
  return { share: (last - first) / (SECONDS * 1000), slowest }
}

/** What the main process sends while four tasks run: steps that start and end, their history, and their costs. */
function workingEvents(): readonly AppEvent[] {
  return Array.from({ length: EVENTS_A_SECOND * SECONDS }, (_, index): AppEvent => {
    const task = RUNNING[index % RUNNING.length]
    if (!task) throw new Error('No task is running.')
    const seq = Math.floor(index / 4)
    switch (index % 4) {
      case 0:
        return {
          type: 'toolcall.updated',
          toolCall: sampleToolCall({ taskId: task.id, seq, state: 'executing' }),
        }
      case 1:
        return { type: 'task.event', event: sampleEvent({ taskId: task.id, seq, kind: 'tool.finished' }) }
      default: {
        const usage = { ...task.usage, costUsd: index / 1000, toolCalls: index }
        return { type: 'task.updated', task: { ...task, usage } }
      }
    }
  })
}
