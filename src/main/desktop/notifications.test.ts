import { createDefaultOperatorAgent, type EngineEvent, type Task } from '@velmora/core'
import { sampleAction, sampleApproval, sampleTask } from '@velmora/core/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import type { NotificationChoice } from '../../shared/bridge/index.ts'
import { Notifier } from './notifications.ts'

let shown: string[]
let preference: NotificationChoice
let agentNotifications: Partial<ReturnType<typeof createDefaultOperatorAgent>['notifications']>
let focused: boolean
let supported: boolean
let click: () => void
const open = vi.fn()
let notifier: Notifier

beforeEach(() => {
  shown = []
  preference = 'all'
  agentNotifications = {}
  focused = false
  supported = true
  const agent = createDefaultOperatorAgent('')
  notifier = new Notifier({
    notices: {
      supported: async () => supported,
      show(notice, on) {
        shown.push(`${notice.title}: ${notice.body}`)
        click = on.click
      },
    },
    preference: () => preference,
    agentForTask: () => ({ ...agent, notifications: { ...agent.notifications, ...agentNotifications } }),
    windowFocused: () => focused,
    open,
    icon: () => new Uint8Array(),
    log: { info: vi.fn(), warn: vi.fn(), error: vi.fn() },
  })
})

async function handle(...events: EngineEvent[]): Promise<string[]> {
  for (const event of events) notifier.handle(event)
  await new Promise(resolve => setImmediate(resolve))
  return shown.splice(0)
}

function update(given: Partial<Task>): EngineEvent {
  return { type: 'task.updated', task: sampleTask('task', given) }
}

const approval = sampleApproval({ action: sampleAction({ summary: 'Delete  report.txt' }) })

test('an approval is announced once, and opens where it waits', async () => {
  const pending: EngineEvent = { type: 'approval.updated', approval }
  const decided: EngineEvent = {
    type: 'approval.updated',
    approval: { ...approval, id: 'b', state: 'approved' },
  }
  expect(await handle(pending, pending, decided)).toEqual(['Velmora needs your approval: Delete report.txt'])
  click()
  expect(open).toHaveBeenCalledWith({ view: 'needs' })
})

test('a script is announced by what the agent says of it, and not by its first letters', async () => {
  const script = {
    kind: 'text',
    value: `python -c import os\nfor name in os.listdir("."):\n  print(name)`,
  } as const
  const action = sampleAction({
    summary: 'Run "python -c import os…" in /home/ana',
    targets: [{ kind: 'command', value: 'python' }, script],
  })
  const ask = (id: string, said?: string): EngineEvent => {
    return { type: 'approval.updated', approval: { ...approval, id, action, ...(said && { said }) } }
  }
  expect(await handle(ask('b', 'I count the photos.'), ask('c'))).toEqual([
    'Velmora needs your approval: Run a program with python: I count the photos.',
    'Velmora needs your approval: Run a program that the agent wrote, with python',
  ])
})

test('only an end that happens now is announced, by the title that people see', async () => {
  notifier.seed([sampleTask('task', { state: 'failed' })])
  expect(await handle(update({ state: 'failed' }))).toEqual([])
  const title = `Sort my files [Earlier in this co`
  const ended = update({ state: 'failed', title, stateReason: 'No disk' })
  expect(await handle(update({ state: 'running' }), ended)).toEqual([
    'Task could not be completed: Sort my files — No disk',
  ])
  const result = {
    summary: 'I can’t print.',
    verification: 'failed',
    evidence: [],
    onlyAnswered: true,
  } as const
  expect(await handle(update({ state: 'running' }), update({ state: 'failed', result }))).toEqual([
    'Answered: Tidy up — I can’t print.',
  ])
})

test('preferences decide what is announced', async () => {
  const end = (state: 'completed' | 'failed') => handle(update({ state: 'running' }), update({ state }))
  preference = 'approvals_and_failures'
  expect(await end('completed')).toEqual([])
  expect(await end('failed')).toHaveLength(1)
  const cause = { kind: 'undone', steps: [{ what: 'Delete the copies', how: 'rejected' }] } as const
  expect(await handle(update({ state: 'running' }), update({ state: 'completed', cause }))).toEqual([
    'Not everything was done: Tidy up — Not done: Delete the copies (rejected by you).',
  ])
  preference = 'none'
  expect(await end('failed')).toEqual([])
  preference = 'all'
  agentNotifications = { onComplete: false }
  expect(await end('completed')).toEqual([])
})

test('a pause that needs the user is announced with its reason', async () => {
  const paused = update({ state: 'paused', pauseReason: 'budget', stateReason: 'Why.' })
  expect(await handle(update({ state: 'running' }), paused)).toEqual(['Task paused: Tidy up — Why.'])
})

test('a model that keeps schedules from their work is told also in front of the window', async () => {
  focused = true
  const run = (given: Partial<Task>) =>
    handle(update({ state: 'running' }), update({ state: 'paused', pauseReason: 'error', ...given }))
  const off = { origin: { kind: 'schedule', scheduleId: 'daily' }, passingReason: 'model_off' } as const
  expect(await run(off)).toHaveLength(1)
  expect(await run({ ...off, passingReason: null })).toEqual([])
})

test('a focused window needs no news, but confirmations are shown or reported as missed', async () => {
  focused = true
  expect(await handle({ type: 'approval.updated', approval })).toEqual([])
  const missed = vi.fn()
  notifier.confirm('Stopped', 'Every task is paused.', missed)
  expect(await handle()).toEqual(['Stopped: Every task is paused.'])
  expect(missed).not.toHaveBeenCalled()
  supported = false
  notifier.confirm('Stopped', 'Every task is paused.', missed)
  expect(await handle()).toEqual([])
  expect(missed).toHaveBeenCalledOnce()
})

test('a long text is cut, and Markdown reads like a sentence', async () => {
  const summary = `**two.csv** and \`a b\`, not **/*.csv:\n\n| A |\n|---|\n| 1 |${'x'.repeat(400)}`
  notifier.confirm('Stopped', summary)
  const [line = ''] = await handle()
  expect(line).toMatch(/^Stopped: two\.csv and a b, not \*\*\/\*\.csv: \| A \| \| 1 \|x+…$/)
  expect(line).toHaveLength('Stopped: '.length + 180)
})
