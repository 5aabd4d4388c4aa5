import { REQUEST_LIMIT, type RunStep, type TimetableDescription } from '@velmora/core/types'
import { expect } from 'vitest'
import { sampleAgent, sampleRun, sampleSchedule, UNTESTED, VELMORA } from '../../testing/automation.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { sampleTask } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'

const PAUSED = {
  id: 'task_0mqf4k200000000000000702',
  state: 'paused',
  stateReason: 'Today’s budget of $2.00 is used up. Raise the budget or resume to continue.',
} as const
const STEPS: readonly RunStep[] = [
  { id: 'a1', what: 'Use the site prices.example', state: 'asks' },
  { id: 'a2', what: 'Add to the file /home/ana/Documents/prices.md', state: 'asks' },
  { id: 'a3', what: 'Send the message “The price has changed” to Ben', state: 'always_asks' },
  { id: 'a4', what: 'Use the file or folder /home/ana/Downloads', state: 'allowed' },
]
const SUMMARY = sampleSchedule(1, 'Morning downloads summary', {
  lastRun: sampleRun(0, { task: PAUSED }),
  lastTask: PAUSED,
  steps: STEPS,
})
const INVOICES = sampleSchedule(2, 'Friday invoice report', {
  cron: '0 17 * * 5',
  description: 'Every Friday at 17:00',
  agentId: 'request-drafter',
  prompt:
    'List this week’s new invoices in Downloads by date, with the sum for each supplier, and save the list beside them.',
  budgetUsd: null,
})
const BACKUP = sampleSchedule(3, 'Back up the studio folder', {
  ...UNTESTED,
  description: 'Every day at 19:30',
  prompt: 'Copy what changed in the studio folder today to the backup drive and tell me what was copied.',
})
const RUNS = [
  sampleRun(0, { task: PAUSED }),
  sampleRun(1, { task: { ...PAUSED, state: 'failed', stateReason: 'The page asked for a sign-in.' } }),
  sampleRun(2, { outcome: 'interrupted', detail: 'Paused, and ended when the next run was due.' }),
  sampleRun(3, {
    outcome: 'skipped_automation_off',
    detail: 'Not started: automation is turned off.',
    taskId: null,
  }),
  sampleRun(4, { missedCount: 1, detail: 'On time. It also covers 1 missed run.' }),
  sampleRun(5, {
    outcome: 'missed_skipped',
    missedCount: 1,
    taskId: null,
    detail:
      '2 runs fell due while Velmora was not running or the computer was asleep (from 2026-06-09T08:00:00.000Z). Skipped, as this schedule is set to.',
  }),
  sampleRun(6, { outcome: 'test', detail: 'Supervised test run started by you.' }),
]
const FRIDAYS: TimetableDescription = {
  ok: true,
  description: 'Every Friday at 17:00',
  next: '2026-06-19T17:00:00.000Z',
}
const route = { view: 'schedules' } as const
const answers = {
  listSchedules: () => [SUMMARY, INVOICES, BACKUP],
  listScheduleRuns: () => RUNS,
  listAgents: () => [
    VELMORA,
    sampleAgent('request-drafter', 'Request drafter', { ...UNTESTED, autonomy: 'suggest' }),
  ],
  describeTimetable: () => FRIDAYS,
}

test.for([
  { width: 1200, height: 800 },
  { width: 880, height: 600 },
])('Everybody can read and use the schedules at $width × $height', async (size, { open }) => {
  const { page } = await open({ ...size, route, answers })
  await page.getByRole('button', { name: 'History' }).first().click()
  await page.getByText('(from 09/06/2026 08:00)').waitFor()
  await page.getByText('run by Request drafter').waitFor()
  expect(await lookAt(page, `schedules-${size.width}`)).toEqual([])
  await page.getByRole('button', { name: 'Edit' }).nth(1).click()
  await page.clock.runFor(200)
  await page.getByText('Every Friday at 17:00. Next: 19/06/2026 17:00').waitFor()
  await page.getByLabel('What should each run do?').fill('List the invoices.')
  expect(await lookAt(page, `schedules-edit-${size.width}`)).toEqual([])
})

test('A run in the way of the next one is told of only until it has ended', async ({ open }) => {
  const detail = 'Not started: the previous run ("Paper") is still awaiting approval.'
  const lastRun = sampleRun(0, { outcome: 'skipped_overlap', taskId: null, detail })
  const schedule = (id: number, name: string, state: 'awaiting_approval' | 'completed') =>
    sampleSchedule(id, name, { lastRun, lastTask: { ...PAUSED, state } })
  const schedules = [schedule(1, 'Waits', 'awaiting_approval'), schedule(2, 'Has ended', 'completed')]
  const { page } = await open({ route, answers: { ...answers, listSchedules: () => schedules } })
  await page.getByText('Has ended').waitFor()
  expect(await page.getByText(detail).count()).toBe(1)
})

test('A recurring job is described, tested, turned on and deleted', async ({ open }) => {
  let schedules = [INVOICES]
  const made = sampleSchedule(9, 'Paper', { ...UNTESTED, prompt: 'Order paper' })
  const testTask = sampleTask({ title: 'Paper (test run)', state: 'running' })
  const { page, bridge, send } = await open({
    route,
    answers: {
      ...answers,
      listSchedules: () => schedules,
      createSchedule: () => {
        schedules = [INVOICES, made]
        return made
      },
      testSchedule: () => ({ schedule: made, task: testTask }),
      setScheduleEnabled: () => {
        throw new Error('The agent for this schedule is missing or turned off.')
      },
      deleteSchedule: () => {
        schedules = [INVOICES]
      },
    },
  })
  await page.getByRole('button', { name: 'New schedule' }).click()
  // The form has the focus from its first frame.
  await page.keyboard.type('Paper')
  const prompt = page.getByLabel('What should each run do?')
  await prompt.fill('x'.repeat(REQUEST_LIMIT + 1))
  await page.getByRole('alert').getByText('This text is 1 character too long').waitFor()
  await prompt.fill('Order paper')
  await page.getByRole('radio', { name: 'Hourly' }).click()
  await page.getByLabel('Minute').fill('75')
  await page.getByRole('radio', { name: 'Custom' }).click()
  const cron = page.getByLabel('Cron expression')
  expect(await cron.inputValue()).toBe('59 * * * *')
  bridge.answer({ describeTimetable: () => ({ ok: false, error: 'The schedule is odd.' }) })
  // However slow this computer is, there is no time between them.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 60_000))
  await cron.fill('0 9')
  await cron.fill('0 9 *')
  await page.clock.runFor(200)
  await page.clock.resume()
  await page.getByText('The schedule is odd.').waitFor()
  expect(bridge.callsOf('describeTimetable').at(-1)).toEqual(['0 9 *'])
  expect(bridge.callsOf('describeTimetable')).not.toContainEqual(['0 9'])
  const create = page.getByRole('button', { name: 'Create schedule' })
  expect(await create.isDisabled()).toBe(true)
  await page.getByRole('radio', { name: 'Weekdays' }).click()
  await page.getByLabel('Time', { exact: true }).fill('08:05')
  bridge.answer({ describeTimetable: () => FRIDAYS })
  await page.clock.runFor(200)
  await create.click()
  const card = page.locator(`[data-schedule="${made.id}"]`)
  await card.waitFor()
  expect(bridge.callsOf('createSchedule')).toEqual([
    [
      {
        name: 'Paper',
        prompt: 'Order paper',
        cron: '5 8 * * 1-5',
        missed: 'skip',
        autonomy: 'guided',
        budgetUsd: 2,
        agentId: 'operator',
      },
    ],
  ])

  expect(await card.getByRole('switch').isDisabled()).toBe(true)
  schedules = [INVOICES, { ...made, test: SUMMARY.test, steps: STEPS }]
  await send({ type: 'schedules.changed' })
  await page.clock.runFor(200)
  await card.getByText('Off — tested').waitFor()
  bridge.answer({ allowScheduleSteps: () => made })
  await card.getByRole('button', { name: 'Allow for every run' }).click()
  await card.getByRole('button', { name: 'Ask again' }).click()
  expect(bridge.callsOf('allowScheduleSteps')).toEqual([
    [made.id, ['a4', 'a1', 'a2']],
    [made.id, []],
  ])
  await card.getByRole('switch', { name: 'Turn on Paper' }).click()
  await card.getByRole('alert').getByText('The agent for this schedule is missing or turned off.').waitFor()
  await card.getByRole('button', { name: 'Delete' }).click()
  await card.getByRole('button', { name: 'Yes, delete' }).click()
  await send({ type: 'schedules.changed' })
  await page.clock.runFor(200)
  await expect.poll(() => card.count()).toBe(0)

  await page.getByRole('button', { name: 'Run test again' }).click()
  await expect.poll(() => bridge.callsOf('getTaskDetail')).toEqual([[testTask.id]])
})

test('Changing the name of a schedule without a budget keeps it as it is', async ({ open }) => {
  const { page, bridge } = await open({ route, answers: { ...answers, updateSchedule: () => INVOICES } })
  await page.getByRole('button', { name: 'Edit' }).nth(1).click()
  // Its agent is off, and can be seen and changed all the same.
  const runBy = page.getByLabel('Run by')
  expect(await runBy.locator('option').allTextContents()).toEqual(['Velmora', 'Request drafter (off)'])
  await page.getByLabel('Name').fill('Invoices')
  const note = page.getByText('Changing what the job does')
  expect(await note.count()).toBe(0)
  await page.getByRole('button', { name: 'Save changes' }).click()
  await page.getByRole('button', { name: 'New schedule' }).waitFor()
  expect(bridge.callsOf('updateSchedule')).toMatchObject([
    [INVOICES.id, { cron: '0 17 * * 5', budgetUsd: null, agentId: 'request-drafter' }],
  ])
  await page.getByRole('button', { name: 'Edit' }).nth(1).click()
  await page.getByText('Request drafter is set to Suggest').waitFor()
  await runBy.selectOption('operator')
  await note.waitFor()
  // The choice can be taken back.
  await runBy.selectOption('request-drafter')
  await page.getByRole('button', { name: 'Cancel', exact: true }).press('Enter')
  // The keyboard goes on where the form was opened.
  await expect.poll(() => page.locator(`[data-schedule="${INVOICES.id}"] :focus`).textContent()).toBe('Edit')
})
