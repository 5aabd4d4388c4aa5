import { Deferred } from '@velmora/ground'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import type { AppEvent, ApprovalView, TaskDetailView, ToolCallView } from '../../src/shared/bridge/index.ts'
import { SIGNED_OUT } from '../testing/account.ts'
import { sampleSchedule } from '../testing/automation.ts'
import { isFocused, isInSight } from '../testing/browser.ts'
import { lookAt } from '../testing/lookAt.ts'
import { LOADED_AI } from '../testing/models.ts'
import {
  HEADLINES,
  minutesAgo,
  sampleApproval,
  sampleEvent,
  sampleId,
  sampleQuestion,
  sampleTask,
} from '../testing/samples.ts'
import { INVOICES_DETAIL, said, step, TASK_STATES_SHOWN, taskDetail } from '../testing/taskDetails.ts'
import { test } from '../testing/test.ts'

const answerWith = (...details: readonly (TaskDetailView | undefined)[]) => ({
  listTasks: () => details.flatMap(detail => detail?.task ?? []),
  getTaskDetail: (id: string) => details.find(detail => detail?.task.id === id) ?? null,
})
const pageOf = ({ task }: TaskDetailView) => ({ view: 'task' as const, taskId: task.id })

/** Looked at with everything opened. */
const FULLEST = ['working', 'partly', 'followUp', 'delegated']

test('Every state of a task can be read and used by everybody', async ({ open }) => {
  const { page, go } = await open({ answers: answerWith(...Object.values(TASK_STATES_SHOWN)) })
  const faults: string[] = []
  for (const [name, detail] of Object.entries(TASK_STATES_SHOWN)) {
    await go(pageOf(detail))
    await page.locator('.thread').waitFor()
    if (FULLEST.includes(name)) {
      await page.getByRole('button', { name: 'Details' }).click()
      await page.locator('.step > summary').first().click()
    }
    faults.push(...(await lookAt(page, `task-${name}`)))
  }
  expect(faults).toEqual([])
})

test('A task says how far its model has read, and then that it thinks', async ({ open }) => {
  const detail = taskDetail({ ...HEADLINES, state: 'planning' }, [])
  const { page, send } = await open({ answers: answerWith(detail), route: pageOf(detail) })
  const words = page.locator('.working')
  for (const [share, told] of [
    [0.42, 'Reading your request: 42 %'],
    [1, 'Thinking'],
    [null, 'Planning'],
  ] as const) {
    await send({ type: 'task.reading', taskId: detail.task.id, share })
    await expect.poll(() => words.innerText()).toBe(told)
  }
})

test('A task leads to the tools of the connection that leaves it little room', async ({ open }) => {
  const detail = TASK_STATES_SHOWN.crowded
  const { page } = await open({ answers: answerWith(detail), ...(detail && { route: pageOf(detail) }) })
  await page.getByText('Those of GitHub take the most').waitFor()
  await page.getByRole('button', { name: 'Choose its tools' }).click()
  const tools = page.getByRole('region', { name: 'Tools of GitHub' })
  await tools.getByRole('checkbox', { name: 'Allowed: create_issue' }).waitFor()
  await expect.poll(() => tools.evaluate(isInSight)).toBe(true)
})

test('A run that asked leads to where it is allowed for the next ones', async ({ open }) => {
  const step = { id: 'a1', what: 'Run node sum.js in /home/ana', state: 'asks' } as const
  const schedule = sampleSchedule(1, 'Sums', { steps: [step] })
  const origin = { kind: 'schedule', scheduleId: schedule.id } as const
  const detail = taskDetail({ ...HEADLINES, state: 'completed', origin }, [])
  const { page } = await open({
    answers: { ...answerWith(detail), listSchedules: () => [schedule], listAgents: () => [] },
    route: pageOf(detail),
  })
  await page.getByRole('button', { name: 'Allow it for every run' }).click()
  const allow = page.getByRole('button', { name: 'Allow for every run' })
  await expect.poll(() => allow.evaluate(isFocused)).toBe(true)
})

test('What a task does while its page loads is not missed', async ({ open }) => {
  const answer = new Deferred<TaskDetailView>()
  const detail = taskDetail(HEADLINES, [said('I begin.')])
  const { page, send } = await open({
    answers: { listTasks: () => [HEADLINES], getTaskDetail: () => answer.promise },
    route: pageOf(detail),
  })
  await send(message(2))
  answer.resolve(detail)
  await page.getByText('Message 2').waitFor()
})

const LONG = taskDetail(
  HEADLINES,
  Array.from({ length: 600 }, (_, index) =>
    index % 2 ? step(`Read page ${index}`) : said(`Page ${index} is next. It has **two** columns.`),
  ),
)
const message = (seq: number, text = ''): AppEvent => ({
  type: 'task.event',
  event: sampleEvent({ taskId: HEADLINES.id, seq, data: { message: `Message ${seq}${text}` } }),
})
const distanceFromEnd = (page: Page) =>
  page.locator('main').evaluate(main => main.scrollHeight - main.scrollTop - main.clientHeight)

test('A long task opens at its end and follows it, unless the user reads something', async ({ open }) => {
  const { page, send } = await open({ answers: answerWith(LONG), route: pageOf(LONG) })
  const atEnd = () => expect.poll(() => distanceFromEnd(page)).toBeLessThan(2)
  await atEnd()
  await page.locator('.entry').nth(599).waitFor()
  await atEnd()
  // Each arrives while the page is still on its way to the one before.
  for (const seq of [601, 602, 603, 604]) {
    await send(message(seq, '\n\nAnd more.'.repeat(20)))
    await page.waitForTimeout(60)
  }
  await atEnd()

  const last = page.locator('.step > summary').last()
  const top = async () => Math.round((await last.boundingBox())?.y ?? 0)
  await last.click()
  await page.getByText('What the agent saw').waitFor()
  const before = await top()
  for (const seq of [605, 606, 607]) await send(message(seq))
  await page.getByText('Message 607').waitFor({ state: 'attached' })
  await page.waitForTimeout(500)
  expect(await top()).toBe(before)
  expect(await last.locator('..').getAttribute('open')).toBe('')

  await page.locator('main').evaluate(main => main.scrollTo(0, main.scrollHeight))
  await atEnd()
  await send(message(608))
  await atEnd()
  await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  await page.getByText('nothing will run until you turn it back on').waitFor()
  await atEnd()
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('It\ngrows\nover the end')
  expect(await distanceFromEnd(page)).toBeLessThan(2)
  await page.locator('main').evaluate(main => main.scrollBy(0, -300))
  await page.waitForTimeout(100)
  await page.getByRole('button', { name: 'Pause' }).focus()
  await reply.pressSequentially(' once more')
  expect(await distanceFromEnd(page)).toBe(300)
  await send(message(609))
  await page.waitForTimeout(500)
  expect(await distanceFromEnd(page)).toBeGreaterThan(300)
})

test('In a small window, what is to be decided is in sight, not only the buttons', async ({ open }) => {
  const detail = { ...INVOICES_DETAIL, subtasks: [sampleTask(), sampleTask()] }
  const { page, send } = await open({
    width: 880,
    height: 600,
    answers: answerWith(detail),
    route: pageOf(detail),
  })
  const heading = page.getByRole('heading', { name: 'Delete 2 duplicate invoices' })
  await expect.poll(() => heading.evaluate(isInSight)).toBe(true)
  expect(await page.locator('.asks-for').evaluate(isInSight)).toBe(true)

  // A card takes over the focus of the one before it, wherever the page has got to by then.
  await page.locator('main').evaluate(main => main.scrollTo(0, 0))
  await page.locator('.decision').evaluate(card => card.focus({ preventScroll: true }))
  const approve = page.getByRole('button', { name: 'Approve once' })
  await expect.poll(() => approve.evaluate(isInSight)).toBe(true)

  await send({ type: 'task.updated', task: { ...detail.task, unread: ['Keep the older ones'] } })
  const below = page.getByText('Velmora reads this once you have decided what it asks.')
  await expect.poll(() => below.evaluate(isInSight)).toBe(true)

  // The reply, which grows with what is written, covers nothing of a card that has grown, too.
  await page.getByRole('textbox', { name: 'Reply' }).fill('And tell me\nhow many\nthere were.')
  await page.locator('main').evaluate(main => main.scrollBy(0, -160))
  await page.getByRole('button', { name: 'Reject…' }).click()
  const card = await page.locator('.decision').boundingBox()
  const reply = await page.locator('.reply-dock').boundingBox()
  expect(card && card.y + card.height).toBeLessThan(reply?.y ?? 0)
})

test('One press puts back what one press deleted, but nothing over a later file', async ({ open }) => {
  const ids = [1, 2, 3].map(number => sampleId('tc', number))
  const deletion = (id: string, fields: Partial<ToolCallView>) => step('Delete a letter', { id, ...fields })
  const deleted = ids.map((id, index) =>
    deletion(id, index < 2 ? { resultData: { earlier: 'kept' } } : { state: 'uncertain', resultData: null }),
  )
  const alike = ids.slice(1).map(toolCallId => ({ toolCallId, digest: '', value: '', version: '' }))
  const approval = sampleApproval({ toolCallId: ids[0] ?? '', state: 'approved', alike, isForAlike: true })
  const detail = taskDetail({ ...HEADLINES, state: 'completed' }, deleted, { approvals: [approval] })
  const kept = { files: 1, isBack: false, canUndo: false, until: minutesAgo(-9000) }
  const later = { value: 'A new letter', version: '1' }
  const { page } = await open({
    answers: {
      ...answerWith(detail),
      earlierFile: () => kept,
      putBack: (id: string) => (id === ids[1] ? later : { ...kept, isBack: true }),
    },
    route: pageOf(detail),
  })
  await page.getByRole('button', { name: 'Put back all 3' }).click()
  await page.getByText('1 file has changed since then. Put back that one by itself.').waitFor()
  expect(await page.getByText('What the file held before is back.').count()).toBe(2)
  expect(await page.getByRole('button', { name: /Put back/ }).count()).toBe(1)
})

test('A text without blanks makes nothing wider than the page', async ({ open }) => {
  const url = `https://example.com/?query=${'a1b2c3'.repeat(40)}`
  const { task } = INVOICES_DETAIL
  const approvals = [
    sampleApproval({ grantTargets: [{ kind: 'url', value: url }], notes: [`Note: a leads to ${url}`] }),
  ]
  const moments = [said(`- ${url}`), step(`Open ${url}`, { input: { url } })]
  const detail = taskDetail(task, moments, { approvals })
  const question = sampleQuestion({ taskId: task.id, question: url, options: [url] })
  const { page } = await open({
    answers: { ...answerWith(detail), listOpenQuestions: () => [question] },
    route: pageOf(detail),
  })
  await page.locator('.step > summary').click()
  await page.getByText('What the agent saw').waitFor()
  expect(await page.locator('main').evaluate(main => main.scrollWidth - main.clientWidth)).toBe(0)
})

test('A task is controlled from its page', async ({ open }) => {
  const { budget, working } = TASK_STATES_SHOWN
  if (!budget || !working) throw new Error('These samples are missing.')
  const { page, bridge, send } = await open({ answers: answerWith(budget, working), route: pageOf(working) })
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  bridge.answer({
    stopProgram: () => undefined,
    pauseTask: () => {
      throw new Error('The task is already completed.')
    },
    cancelTask: async () => {
      const cancelled = { ...working.task, state: 'cancelled', updatedAt: minutesAgo(1) } as const
      await send({ type: 'task.updated', task: cancelled })
      // The answer comes after the events that the request caused, and may be older.
      return working.task
    },
  })
  await press('Stop the program')
  expect(bridge.callsOf('stopProgram')).toEqual([['call_0mqf4k200000000000000077']])
  await press('Pause')
  await page.getByRole('alert').getByText('The task is already completed.').waitFor()
  await press('Cancel')
  await press('Keep it')
  await press('Cancel')
  await press('Yes, cancel task')
  await page.getByRole('region', { name: 'Result' }).getByText('This task was cancelled.').waitFor()
  expect(bridge.callsOf('cancelTask')).toEqual([[working.task.id]])
  await page.waitForTimeout(100)
  expect(await page.getByRole('button', { name: 'Pause', exact: true }).count()).toBe(0)

  await send({ type: 'app.navigate', target: pageOf(budget) })
  await send({ type: 'automation.changed', enabled: false, reason: '' })
  const resume = page.getByRole('button', { name: 'Resume' })
  expect([await resume.isDisabled(), await resume.getAttribute('title')]).toEqual([
    true,
    'Turn automation on first',
  ])
})

test('A paused task offers its open question before it is resumed', async ({ open }) => {
  const { question: asking } = TASK_STATES_SHOWN
  if (!asking) throw new Error('This sample is missing.')
  const { page } = await open({
    answers: {
      ...answerWith({ ...asking, task: { ...asking.task, state: 'paused', pauseReason: 'user' } }),
      listOpenQuestions: () => [sampleQuestion({ taskId: asking.task.id, taskState: 'paused' })],
    },
    route: pageOf(asking),
  })
  await page.getByLabel('Your answer').waitFor()
  expect(await page.locator('.button.primary').allInnerTexts()).toEqual(['Answer'])
})

test('A reply answers the question that the agent has asked, unless it was begun before', async ({
  open,
}) => {
  const { question: asking } = TASK_STATES_SHOWN
  if (!asking) throw new Error('This sample is missing.')
  const { page, bridge, send } = await open({
    answers: {
      ...answerWith(asking),
      listOpenQuestions: () => [],
      answerClarification: () => asking.task,
      writeToTask: () => asking.task,
    },
    route: pageOf(asking),
  })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('Then write to the bank')
  bridge.answer({ listOpenQuestions: () => [sampleQuestion({ taskId: asking.task.id })] })
  const event = sampleEvent({ taskId: asking.task.id, seq: 90, kind: 'clarification.requested' })
  await send({ type: 'task.event', event })
  await page.getByLabel('Your answer').waitFor()
  await page.getByText('Velmora reads this once you have answered its question.').waitFor()
  await reply.press('Enter')
  await expect.poll(() => reply.inputValue()).toBe('')
  expect(bridge.callsOf('writeToTask')).toEqual([[asking.task.id, 'Then write to the bank']])

  await page.getByPlaceholder('Answer the question').waitFor()
  await reply.fill(' Ask for a meeting ')
  await reply.press('Enter')
  await expect
    .poll(() => bridge.callsOf('answerClarification'))
    .toEqual([[asking.task.id, 'Ask for a meeting', false]])
  await expect.poll(() => reply.inputValue()).toBe('')

  // The page hears a moment later that the question is over.
  await reply.fill('Thanks')
  await reply.press('Enter')
  await expect.poll(() => bridge.callsOf('writeToTask').at(-1)).toEqual([asking.task.id, 'Thanks'])

  // To a question that may be for a secret, Enter alone sends nothing.
  const delicate = sampleQuestion({
    taskId: asking.task.id,
    toolCallId: sampleId('tc', 31),
    wantsSecret: true,
  })
  bridge.answer({ listOpenQuestions: () => [delicate] })
  await send({
    type: 'task.event',
    event: sampleEvent({ taskId: asking.task.id, seq: 92, kind: 'clarification.requested' }),
  })
  await page.getByPlaceholder('Answer the question').waitFor()
  await reply.fill('4711')
  await reply.press('Enter')
  await page.getByText('Whoever asks for one may be misusing the agent.').waitFor()
  expect(bridge.callsOf('answerClarification')).toHaveLength(1)
  await page.clock.runFor(500)
  await page.keyboard.press('Enter')
  await expect
    .poll(() => bridge.callsOf('answerClarification').at(-1))
    .toEqual([asking.task.id, '4711', true])
})

test('The keyboard alone decides one thing after the other, and what is typed arrives', async ({ open }) => {
  const first = sampleApproval()
  const detail = { ...INVOICES_DETAIL, approvals: [first] }
  const { page, bridge, send } = await open({ answers: answerWith(detail), route: pageOf(detail) })
  const { id: taskId } = detail.task
  const press = async (...keys: readonly string[]) => {
    for (const key of keys) await page.keyboard.press(key)
  }
  const decided = (approval: ApprovalView) =>
    send({ type: 'approval.updated', approval: { ...approval, state: 'approved' } })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  const card = page.locator('.decision')
  bridge.answer({ decideApproval: () => first, answerClarification: () => detail.task })
  await page.getByRole('button', { name: 'Approve once' }).focus()
  await press('Enter')
  await decided(first)
  expect(await reply.evaluate(isFocused)).toBe(true)

  const second = sampleApproval({ id: 'apr_2' })
  await send({ type: 'approval.updated', approval: second })
  await expect.poll(() => card.evaluate(isFocused)).toBe(true)
  await press('Tab', 'Enter')
  await decided(second)
  expect(bridge.callsOf('decideApproval').map(([id]) => id)).toEqual([first.id, second.id])

  bridge.answer({ listOpenQuestions: () => [sampleQuestion({ taskId })] })
  await send({ type: 'task.event', event: sampleEvent({ taskId, seq: 90, kind: 'clarification.requested' }) })
  await expect.poll(() => page.getByLabel('Your answer').evaluate(isFocused)).toBe(true)
  await page.keyboard.type('A meeting')
  await press('Enter')
  expect(bridge.callsOf('answerClarification')).toEqual([[taskId, 'A meeting', false]])

  await expect.poll(() => reply.evaluate(isFocused)).toBe(true)
  await send({ type: 'approval.updated', approval: sampleApproval({ id: 'apr_3' }) })
  await expect.poll(() => card.evaluate(isFocused)).toBe(true)
  await page.keyboard.type('No, wait')
  expect(await reply.inputValue()).toBe('No, wait')
})

test('A half-written reply waits while the user looks at another task', async ({ open }) => {
  const { verified, answer } = TASK_STATES_SHOWN
  if (!verified || !answer) throw new Error('These samples are missing.')
  const { page, go } = await open({ answers: answerWith(verified, answer), route: pageOf(verified) })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('And by month')
  await go(pageOf(answer))
  await page.locator('.answer').waitFor()
  expect(await reply.inputValue()).toBe('')
  await go(pageOf(verified))
  await page.locator('.result').waitFor()
  expect(await reply.inputValue()).toBe('And by month')
})

test('A long answer opens at its beginning and is set as every other', async ({ open }) => {
  const { verified } = TASK_STATES_SHOWN
  if (!verified?.task.result) throw new Error('This sample is missing.')
  const summary = `## Renamed\n\n**All** photos.\n\n${'One more line.\n\n'.repeat(80)}`
  const task = { ...verified.task, result: { ...verified.task.result, summary } }
  const detail = { ...verified, task }
  const { page } = await open({ answers: answerWith(detail), route: pageOf(detail) })
  const heading = page.getByRole('heading', { name: 'Renamed', exact: true })
  await expect.poll(() => heading.evaluate(isInSight)).toBe(true)
  expect(await page.locator('.result strong', { hasText: 'All' }).count()).toBe(1)
})

test('A reply goes on from the task in a new one', async ({ open }) => {
  const task = sampleTask({
    title: 'Sum up the invoices',
    autonomy: 'trusted',
    agentId: 'clerk',
    result: { summary: '$1,291.50', verification: 'unverified', evidence: [] },
  })
  const conversation = { id: task.id, title: task.title }
  const next = sampleTask({ title: 'By month', state: 'queued', conversation })
  const detail = taskDetail(task, [said('$1,291.50', true)])
  const { page, bridge } = await open({
    answers: answerWith(detail, taskDetail(next, [])),
    route: pageOf(detail),
  })
  // Only a closed thought says the same, so the answer stands on its own.
  await page.locator('.answer').getByText('$1,291.50').waitFor()

  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('By month')
  await reply.press('Shift+Enter')
  await reply.press('Enter')
  await page.getByRole('alert').getByText('No answer is scripted for createTask.').waitFor()
  expect(await reply.inputValue()).toBe('By month\n')
  bridge.answer({ createTask: () => next })
  await reply.press('Enter')
  await page.getByText('Waiting to start').waitFor()
  expect(await page.getByRole('heading', { level: 1 }).innerText()).toBe('Sum up the invoices')
  expect(bridge.callsOf('createTask')[1]).toEqual([
    {
      intent: 'By month',
      successCriteria: [],
      autonomy: 'guided',
      budgetUsd: 2,
      agentId: 'clerk',
      follows: task.id,
    },
  ])

  expect(await reply.evaluate(isFocused)).toBe(true)
})

test('What is written while a reply is on its way is neither lost nor sent, and goes on in the new task', async ({
  open,
}) => {
  const { verified } = TASK_STATES_SHOWN
  if (!verified) throw new Error('This sample is missing.')
  const next = sampleTask({ title: 'By month', state: 'running' })
  const created = new Deferred<typeof next>()
  const { page, bridge, go } = await open({
    answers: { ...answerWith(verified, taskDetail(next, [])), createTask: () => created.promise },
    route: pageOf(verified),
  })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('By month')
  await reply.press('Enter')
  await page.keyboard.type('And by y')
  created.resolve(next)
  await page.getByRole('heading', { name: 'By month' }).waitFor()
  await expect.poll(() => reply.evaluate(isFocused)).toBe(true)
  await page.keyboard.type('ear')
  expect(await reply.inputValue()).toBe('And by year')
  await go(pageOf(verified))
  await page.locator('.result').waitFor()
  expect(await reply.inputValue()).toBe('')

  const late = new Deferred<typeof next>()
  bridge.answer({ createTask: () => late.promise })
  await reply.fill('Thanks')
  await reply.press('Enter')
  await go({ view: 'models' })
  late.resolve(next)
  await page.waitForTimeout(200)
  expect(await page.getByRole('heading', { name: 'By month' }).count()).toBe(0)
})

test('What is written to a task at work waits in sight until its agent reads it', async ({ open }) => {
  const { corrected } = TASK_STATES_SHOWN
  if (!corrected) throw new Error('This sample is missing.')
  const { page, send } = await open({ answers: answerWith(corrected), route: pageOf(corrected) })
  const entries = page.locator('.timeline').getByText('Leave out the advertisements')
  await page.locator('.unread').getByText('And sort them by date').waitFor()
  expect(await entries.count()).toBe(1)
  await send({ type: 'task.updated', task: { ...corrected.task, unread: [] } })
  await page.locator('.timeline').getByText('And sort them by date').waitFor()
  expect(await page.locator('.unread').count()).toBe(0)
})

test('A plan is carried out by a button, which is also there for who writes it', async ({ open }) => {
  const { plan } = TASK_STATES_SHOWN
  if (!plan) throw new Error('This sample is missing.')
  const next = sampleTask({ title: 'Do it', state: 'queued', follows: plan.task.id })
  const old = { ...plan, task: { ...plan.task, id: sampleId('task', 77) }, followUps: [sampleTask()] }
  const { page, bridge, go } = await open({
    answers: {
      ...answerWith(plan, old, taskDetail(next, [])),
      listTasks: () => [plan.task],
      createTask: () => next,
    },
    route: pageOf(plan),
  })
  const reply = page.getByRole('textbox', { name: 'Reply' })
  await reply.fill('Yes, do it')
  await reply.press('Enter')
  const doIt = page.getByRole('button', { name: 'Do it' })
  expect(await doIt.evaluate(isFocused)).toBe(true)
  expect(bridge.callsOf('createTask')).toEqual([])
  await doIt.click()
  await page.getByText('Waiting to start').waitFor()
  const request = {
    autonomy: 'guided',
    follows: plan.task.id,
    intent: 'Do it: Sort my photos by year',
  }
  expect(bridge.callsOf('createTask')).toEqual([[expect.objectContaining(request)]])

  await go(pageOf(plan))
  await page.getByRole('button', { name: 'What came of this plan' }).click()
  await page.getByText('Waiting to start').waitFor()

  // The page's list holds only the latest tasks.
  await go(pageOf(old))
  await page.getByRole('button', { name: 'What came of this plan' }).waitFor()
  expect(await doIt.count()).toBe(0)
})

test('A failed task says once what happened, and can be tried again', async ({ open }) => {
  const { failed } = TASK_STATES_SHOWN
  if (!failed) throw new Error('This sample is missing.')
  const again = sampleTask({ title: 'Once more', state: 'queued' })
  const { page, bridge } = await open({
    answers: { ...answerWith(failed), createTask: () => again },
    route: pageOf(failed),
  })
  const result = page.getByRole('region', { name: 'Result' })
  await result.getByText('The page asked for a sign-in.').waitFor()
  expect(await page.getByText('The page asked for a sign-in.').count()).toBe(1)
  await page.getByLabel('Reply').fill('Or ask Ana')
  await result.getByRole('button', { name: 'Try again' }).click()
  await expect
    .poll(() => bridge.callsOf('createTask'))
    .toEqual([[expect.objectContaining({ intent: failed.task.intent, autonomy: 'guided' })]])
  // What was begun goes along: nobody comes back to the failed one for it.
  await expect
    .poll(() => bridge.callsOf('keepDraft'))
    .toContainEqual([`box/reply/${again.id}`, { text: 'Or ask Ana', question: null }])
})

test('Cited evidence leads to its step', async ({ open }) => {
  const { verified } = TASK_STATES_SHOWN
  if (!verified) throw new Error('This sample is missing.')
  const toolCalls = verified.toolCalls.map(call => ({ ...call, resultTruncated: true }))
  const getToolCall = (id: string) => {
    const call = toolCalls.find(each => each.id === id)
    return call ? { ...call, resultText: 'All 214 new names', resultTruncated: false } : null
  }
  const { page, go } = await open({
    answers: { ...answerWith({ ...verified, toolCalls }), getToolCall },
    route: pageOf(verified),
  })
  const cited = verified.task.result?.evidence[0]?.toolCallIds[0] ?? ''
  await page.getByRole('button', { name: 'Renamed 214 photos' }).and(page.getByTitle(cited)).click()
  const record = page.locator(`#call-${cited}`)
  await record.getByText('What the agent saw').waitFor()
  await record.getByText('All 214 new names').waitFor()
  expect(await record.getByText('(shortened)').count()).toBe(0)

  await go({ view: 'task', taskId: 'task_gone' })
  await page.getByRole('heading', { name: 'This task no longer exists.' }).waitFor()
})

test('A long request shows its two ends, and all of it on demand', async ({ open }) => {
  const clauses = Array.from({ length: 900 }, (_, number) => `Clause ${number} holds.`).join('\n')
  const detail = taskDetail(sampleTask({ intent: `${clauses}\n\nMay I cancel in June?` }), [said('You may.')])
  const { page } = await open({ answers: answerWith(detail), route: pageOf(detail) })
  const request = page.getByRole('article', { name: 'Request' })
  await request.getByText('May I cancel in June?').waitFor()
  expect(await request.innerText()).not.toContain('Clause 450 holds.')
  await page.getByRole('button', { name: 'Show all of it' }).click()
  await request.getByText('Clause 450 holds.').waitFor()
})

test('Who has only an Anthropic key is led from a stuck task to how much Claude thinks', async ({ open }) => {
  const cause = { kind: 'in_circles', times: 3, isLocal: false } as const
  const detail = taskDetail(sampleTask({ state: 'paused', pauseReason: 'error', cause }), [said('Again.')])
  const getAccountStatus = () => ({ ...SIGNED_OUT, aiSource: 'byok', byokSet: true }) as const
  const getAiStatus = () => ({ ...LOADED_AI, installed: [] })
  const { page } = await open({
    answers: { ...answerWith(detail), getAccountStatus, getAiStatus },
    route: pageOf(detail),
  })
  await page.getByRole('button', { name: 'Let Claude think more' }).click()
  await page.getByRole('combobox', { name: 'Effort' }).waitFor()
})
