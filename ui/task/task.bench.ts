import type { AppEvent } from '../../src/shared/bridge/index.ts'
import { median, type Report } from '../../test/support/benchmark.ts'
import { openApp, type TestApp } from '../testing/app.ts'
import { launchBrowser, preparePage } from '../testing/browser.ts'
import { buildPages } from '../testing/pages.ts'
import { sampleEvent, sampleId, sampleTask, sampleToolCall } from '../testing/samples.ts'
import { scriptClock } from '../testing/scriptClock.ts'
import { type Moment, said, step, taskDetail } from '../testing/taskDetails.ts'

const EVENTS = 5000
const LIVE_EVENTS = 40
const ROUNDS = 3
const TASK = sampleTask({ title: 'Go through the whole archive', state: 'running' })

/** What one step of the agent records; most of it shows in the step itself. */
const STEP: readonly Moment[] = [
  said(
    'The next folder holds **24 letters**. I’ll read the first page of each and note its date and sender.',
  ),
  step('Read the first pages of 24 letters', {
    tool: 'files_read',
    resultText: 'Dear Ms Moreau, '.repeat(50),
  }),
  { kind: 'tool.decision', data: {} },
  { kind: 'tool.started', data: {} },
  { kind: 'tool.finished', data: {} },
]
const HISTORY = Array.from({ length: EVENTS / STEP.length }, () => STEP).flat()

/** How a very long task opens and keeps up. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  const { page } = await preparePage(browser, pages, { realClock: true })
  const app = await openApp(page, { answers: { listTasks: () => [TASK] } })

  const times: number[] = []
  for (let round = 0; round < 7; round++) {
    await app.go({ view: 'home' })
    await page.waitForTimeout(300)
    times.push(await openTask(app))
  }
  report({
    name: `open a task of ${EVENTS} events, until it is painted`,
    value: `${median(times).toFixed(0)} ms`,
    against: `at most 300 ms (first time: ${times[0]?.toFixed(0)} ms)`,
  })

  // The rest of the history is drawn while nothing else happens.
  await page.waitForFunction(
    entries => document.querySelectorAll('.entry').length === entries,
    (EVENTS / 5) * 2,
  )
  const costs = await costOfEvents(app)
  report({
    name: 'scripts for a further live event, the slowest',
    value: `${Math.max(...costs).toFixed(1)} ms`,
    against: 'at most 8 ms',
  })
  await browser.close()
}

/** The answer reaches the page as it does in the application: as text. */
function openTask({ page }: TestApp): Promise<number> {
  return page.evaluate(
    async ({ answer, taskId }) => {
      const frame = () => new Promise(requestAnimationFrame)
      Reflect.set(window.velmora, 'getTaskDetail', async () => JSON.parse(answer))
      const start = performance.now()
      const detail = { type: 'app.navigate', target: { view: 'task', taskId } }
      window.dispatchEvent(new CustomEvent('main-process', { detail }))
      while (!document.querySelector('.timeline')) await frame()
      await frame()
      await frame()
      return performance.now() - start
    },
    { answer: JSON.stringify(taskDetail(TASK, HISTORY)), taskId: TASK.id },
  )
}

/** What each event costs at best. */
async function costOfEvents(app: TestApp): Promise<readonly number[]> {
  const scripts = await scriptClock(app.page)
  const costs = Array<number>(LIVE_EVENTS).fill(Number.POSITIVE_INFINITY)
  for (let index = 0; index < LIVE_EVENTS * ROUNDS; index++) {
    const before = await scripts()
    await app.send(liveEvent(index))
    await app.page.waitForTimeout(50)
    const at = index % LIVE_EVENTS
    costs[at] = Math.min(costs[at] ?? 0, (await scripts()) - before)
  }
  return costs
}

/** Steps begin and end, and the agent says something after each. */
function liveEvent(index: number): AppEvent {
  const taskId = TASK.id
  const seq = EVENTS + 1 + index
  const id = sampleId('tc', EVENTS + 1 + Math.floor(index / 4))
  switch (index % 4) {
    case 0:
      return { type: 'toolcall.updated', toolCall: sampleToolCall({ id, taskId, seq, state: 'executing' }) }
    case 1: {
      const event = sampleEvent({ taskId, seq, kind: 'tool.proposed', data: { toolCallId: id } })
      return { type: 'task.event', event }
    }
    case 2:
      return { type: 'toolcall.updated', toolCall: sampleToolCall({ id, taskId, seq }) }
    default:
      return {
        type: 'task.event',
        event: sampleEvent({
          taskId,
          seq,
          kind: 'agent.message',
          data: { message: `Folder ${seq} is done.` },
        }),
      }
  }
}
