import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { DONE_PAGE, type OpenQuestion, type TaskView } from '../../src/shared/bridge/index.ts'
import type { TestApp } from '../testing/app.ts'
import { isFocused, isInSight } from '../testing/browser.ts'
import { APPROVALS } from '../testing/decisions.ts'
import { lookAt } from '../testing/lookAt.ts'
import {
  HEADLINES,
  INVOICES,
  manyTasks,
  minutesAgo,
  sampleEvent,
  sampleId,
  sampleQuestion,
  sampleTask,
} from '../testing/samples.ts'
import { test } from '../testing/test.ts'

const { delete: DELETE, firstUse: FIRST_USE, run: EXPIRED, send: SEND } = APPROVALS

const card = (page: Page, name: string) => page.getByRole('article', { name })
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('An approval is given as it was chosen, once, and a failure can be tried again', async ({ open }) => {
  let refuse = true
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => [FIRST_USE, EXPIRED],
      decideApproval: () => {
        if (refuse) throw new Error('The engine is not ready.')
        return { ...FIRST_USE, state: 'approved' }
      },
    },
  })
  const first = card(page, 'Needs your approval: Open https://example.com/news')
  await first.getByText('Approving also lets Velmora read, click and type on example.com').waitFor()
  const always = first.getByRole('button', { name: 'Approve and always allow' })
  await always.click()
  await first.getByRole('alert').getByText('The engine is not ready.').waitFor()
  refuse = false
  await always.click()
  await expect.poll(() => first.getByRole('button', { name: 'Approve once' }).isDisabled()).toBe(true)
  expect(await first.getByRole('alert').count()).toBe(0)
  expect(bridge.callsOf('decideApproval')).toEqual([
    [FIRST_USE.id, 'approve', { remember: true }],
    [FIRST_USE.id, 'approve', { remember: true }],
  ])

  const expired = card(page, 'Needs your approval: Run')
  await expired.getByText('expired', { exact: true }).waitFor()
  expect(await expired.getByRole('button', { name: /Approve|Reject/ }).evaluateAll(isDisabled)).toEqual([
    true,
    true,
  ])
})

test('The agent’s words stand with its program, and the folder is offered with a file', async ({ open }) => {
  const asked = APPROVALS.secondFile
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => [asked, APPROVALS.nextNewFile],
      decideApproval: () => ({ ...asked, state: 'approved' }),
    },
  })
  await button(page, 'Allow new files in Flashcards').waitFor()
  await page.getByText(`“${asked.said}”`).waitFor()
  expect(await lookAt(page, 'second-file')).toEqual([])
  await button(page, 'Allow all of Diary').click()
  await expect
    .poll(() => bridge.callsOf('decideApproval'))
    .toEqual([[asked.id, 'approve', { remember: false, folder: true }]])
})

test('All files are named that one answer deletes', async ({ open }) => {
  const asked = APPROVALS.firstOfThree
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => [asked],
      decideApproval: () => ({ ...asked, state: 'approved' }),
    },
  })
  for (const { value } of asked.alike ?? []) await page.getByText(value).waitFor()
  expect(await lookAt(page, 'delete-all')).toEqual([])
  await button(page, 'Delete all 3').click()
  await expect
    .poll(() => bridge.callsOf('decideApproval'))
    .toEqual([[asked.id, 'approve', { remember: false, alike: true }]])
})

test('What a page says beyond a few lines shows once it is asked for', async ({ open }) => {
  const { page } = await open({
    route: { view: 'needs' },
    answers: { listPendingApprovals: () => [APPROVALS.publish], listOpenQuestions: () => [] },
  })
  await page.getByText('Families pay 120 euro.').waitFor()
  expect(await page.getByText('Author').count()).toBe(0)
  expect(await lookAt(page, 'folded')).toEqual([])
  await button(page, 'Show 8 more lines').press('Enter')
  await page.getByText('Author').waitFor()
  expect(await page.locator('.asks-for').evaluate(isFocused)).toBe(true)
  expect(await button(page, 'Approve once').isEnabled()).toBe(true)
})

test('A second press decides nothing that moved under it, and the next card is seen from its start', async ({
  open,
}) => {
  const files = [1, 2, 3, 4].map(index => ({
    ...DELETE,
    id: sampleId('apr', index),
    action: { ...DELETE.action, summary: `Delete file ${index}` },
  }))
  const app: TestApp = await open({
    width: 880,
    // Lower than a card.
    height: 360,
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => files,
      listOpenQuestions: () => [],
      decideApproval: async id => {
        const approval = { ...DELETE, id, state: 'approved' } as const
        await app.send({ type: 'approval.updated', approval })
        return approval
      },
    },
  })
  const { page, bridge } = app
  const approve = (name: string) => card(page, name).getByRole('button', { name: 'Approve once' })
  await approve('Needs your approval: Delete file 1').focus()
  await page.keyboard.press('Enter')
  await expect.poll(() => card(page, 'Needs your approval: Delete file 2').evaluate(isFocused)).toBe(true)
  await page.keyboard.press('Enter')

  await approve('Needs your approval: Delete file 2').evaluate(element =>
    element.scrollIntoView({ block: 'end' }),
  )
  await approve('Needs your approval: Delete file 2').click({ clickCount: 2, delay: 50 })
  await card(page, 'Needs your approval: Delete file 2').waitFor({ state: 'detached' })
  expect(await page.getByRole('heading', { name: 'Delete file 3' }).evaluate(isInSight)).toBe(true)
  expect(bridge.callsOf('decideApproval').map(([id]) => id)).toEqual([files[0]?.id, files[1]?.id])

  for (const name of ['Needs your approval: Delete file 3', 'Needs your approval: Delete file 4']) {
    // Nobody reads faster.
    await page.clock.runFor(500)
    await approve(name).focus()
    await page.keyboard.press('Enter')
    await card(page, name).waitFor({ state: 'detached' })
  }
  await expect.poll(() => page.getByRole('tab', { selected: true }).evaluate(isFocused)).toBe(true)
})

test('Nothing is approved before all of it could be read', async ({ open }) => {
  const lines = Array.from({ length: 800 }, (_, line) => `const line${line} = ${line}`)
  const content = [...lines, 'await rm("/home/ana", { recursive: true })'].join('\n')
  const targets = [...DELETE.action.targets, { kind: 'text', value: content } as const]
  const approval = { ...FIRST_USE, action: { ...DELETE.action, targets } }
  const { page } = await open({
    route: { view: 'needs' },
    answers: { listPendingApprovals: () => [approval], listOpenQuestions: () => [] },
  })
  const approving = page.getByRole('button', { name: /^Approve/ })
  expect(await approving.count()).toBe(0)
  await page.getByText(`${content.length - 8000} characters are missing here.`).waitFor()
  const showWhole = button(page, 'Show the whole text first')
  expect(await showWhole.evaluate(isInSight)).toBe(true)
  await showWhole.press('Enter')
  expect(await approving.evaluateAll(isDisabled)).toEqual([false, false])
  expect(await approving.first().evaluate(isFocused)).toBe(false)
  await page.getByText('await rm("/home/ana", { recursive: true })').waitFor()
})

test('However long a text is, the buttons stay in sight and leave its beginning free', async ({ open }) => {
  const value = 'A line\n'.repeat(200)
  const approval = { ...DELETE, action: { ...DELETE.action, targets: [{ kind: 'text', value } as const] } }
  const { page } = await open({
    route: { view: 'needs' },
    width: 880,
    height: 600,
    answers: { listPendingApprovals: () => [approval], listOpenQuestions: () => [] },
  })
  expect(await button(page, 'Approve once').evaluate(isInSight)).toBe(true)
  await page.setViewportSize({ width: 880, height: 300 })
  const [text, buttons] = [page.locator('.asks-for'), page.locator('.decision-foot')]
  const top = async (part: typeof text) => (await part.boundingBox())?.y ?? 0
  expect((await top(buttons)) - (await top(text))).toBeGreaterThanOrEqual(110)
})

test('No part of a long line stands where a field begins', async ({ open }) => {
  const value = `to: ben@example.com\nsubject: ${'Thank you '.repeat(40)}`
  const approval = { ...DELETE, action: { ...DELETE.action, targets: [{ kind: 'text', value } as const] } }
  const { page } = await open({
    route: { view: 'needs' },
    answers: { listPendingApprovals: () => [approval], listOpenQuestions: () => [] },
  })
  const [to = 0, subject, ...wrapped] = await page.locator('.asks-texts pre').evaluate(text => {
    const range = document.createRange()
    range.selectNodeContents(text)
    return [...range.getClientRects()].flatMap(({ x, width }) => (width > 0 ? [x] : []))
  })
  expect(subject).toBe(to)
  expect(Math.min(...wrapped)).toBeGreaterThan(to + 10)
})

test('An approval shows what is sent, and the page that it is sent from', async ({ open }) => {
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: { listPendingApprovals: () => [SEND] },
  })
  const sent = card(page, 'Needs your approval: Click button "Send"').getByRole('definition')
  expect(await sent.first().innerText()).toBe('landlord@example.com')
  await button(page, 'Enlarge the page').click()
  await page.getByRole('dialog').getByRole('img', { name: 'The page that this would be done on' }).waitFor()
  await page.keyboard.press('Escape')
  expect(await button(page, 'Enlarge the page').evaluate(isFocused)).toBe(true)
  expect(bridge.callsOf('foreseenPicture')).toEqual([[SEND.toolCallId]])
})

test('A question about a page opens it, and tells how to come back', async ({ open }) => {
  let close = () => {}
  const closed = new Promise<void>(resolve => {
    close = resolve
  })
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listOpenQuestions: () => [sampleQuestion({ page: 'https://mail.example.com/login?next=inbox' })],
      openQuestionPage: () => closed,
    },
  })
  await page.getByText('Look at mail.example.com yourself, or sign in there.').waitFor()
  await button(page, 'Open the page').click()
  await page.getByText('When you are done there, close it and answer here.').waitFor()
  close()
  await page.getByText('Look at mail.example.com yourself, or sign in there.').waitFor()
  expect(bridge.callsOf('openQuestionPage')).toEqual([[sampleQuestion().taskId]])
})

test('A question for a secret stands apart from Velmora’s words, and keeps nobody’s secret', async ({
  open,
}) => {
  const question = 'Velmora needs the password of your computer to go on. It stays on this computer.'
  const asked = sampleQuestion({
    question,
    wantsSecret: true,
    options: [],
    page: 'https://mail.example.com/login',
  })
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => [],
      listOpenQuestions: () => [asked],
      answerClarification: () => HEADLINES,
    },
  })
  await page.getByRole('heading', { name: 'The agent asks:' }).waitFor()
  await page.getByRole('blockquote').getByText(question).waitFor()
  const field = page.getByLabel('Your answer')
  await field.fill('hunter2')
  await page.getByText('Whoever asks for one may be misusing the agent.').waitFor()
  expect(await lookAt(page, 'asks-for-secret')).toEqual([])
  await expect.poll(() => bridge.callsOf('keepDraft')).not.toEqual([])
  expect(JSON.stringify(bridge.callsOf('keepDraft'))).not.toContain('hunter2')

  await field.fill('4111 1111 1111 1111')
  await page.getByText('The number of a bank card is never passed on.').waitFor()
  const passOn = button(page, "It's something else, pass it on")
  expect(await passOn.isDisabled()).toBe(true)
  await field.fill('The blue one')
  await field.press('Enter')
  expect(await passOn.evaluate(isFocused)).toBe(true)
  expect(bridge.callsOf('answerClarification')).toEqual([])
  await page.clock.runFor(500)
  await page.keyboard.press('Enter')
  await expect
    .poll(() => bridge.callsOf('answerClarification'))
    .toEqual([[asked.taskId, 'The blue one', true]])
})

test('An approval for a paused task says that nothing runs yet', async ({ open }) => {
  const { page } = await open({
    route: { view: 'needs' },
    answers: {
      listTasks: () => [{ ...INVOICES, state: 'paused' }],
      listPendingApprovals: () => [DELETE],
    },
  })
  await page.getByText('the task is paused; your approval is kept for when it resumes').waitFor()
})

test('A rejection can be explained, and closing the note keeps it', async ({ open }) => {
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: { listPendingApprovals: () => [SEND], decideApproval: () => ({ ...SEND, state: 'rejected' }) },
  })
  await button(page, 'Reject…').click()
  await page.clock.pauseAt(minutesAgo(-60))
  await page.keyboard.type('Send it to Maria only')
  await page.keyboard.press('Escape')
  expect(await button(page, 'Reject…').evaluate(isFocused)).toBe(true)
  await page.keyboard.press('Enter')
  // A quick second press belongs to the first.
  await page.keyboard.press('Enter')
  await page.clock.runFor(500)
  expect(bridge.callsOf('decideApproval')).toEqual([])
  expect(await page.getByLabel('Tell the agent why (optional)').inputValue()).toBe('Send it to Maria only')
  await page.keyboard.press('Enter')
  await expect
    .poll(() => bridge.callsOf('decideApproval'))
    .toEqual([[SEND.id, 'reject', { note: 'Send it to Maria only' }]])
})

test('A question takes an offered answer or another, and the next one starts anew', async ({ open }) => {
  const taskTitle = 'Find a day [Earlier in this co'
  const paused = sampleQuestion({ options: [], taskState: 'paused', taskTitle })
  let questions: readonly OpenQuestion[] = [sampleQuestion()]
  const { page, bridge, send } = await open({
    route: { view: 'needs' },
    answers: {
      listPendingApprovals: () => [],
      listOpenQuestions: () => questions,
      answerClarification: () => HEADLINES,
    },
  })
  await button(page, 'Ask for a meeting').click()
  await expect.poll(() => button(page, 'Accept it').count()).toBe(0)

  questions = [{ ...paused, toolCallId: sampleId('tc', 21), question: 'Which day?' }]
  const answered = sampleEvent({ taskId: paused.taskId, kind: 'clarification.answered' })
  await send({ type: 'task.event', event: answered })
  await page.clock.runFor(150)
  const next = card(page, 'Question: Which day?')
  await next.getByText('the task is paused; your answer is kept for when it resumes').waitFor()
  await next.getByRole('button', { name: 'Find a day', exact: true }).waitFor()
  const field = next.getByPlaceholder('Type your answer', { exact: true })
  await field.fill('  ')
  expect(await button(page, 'Answer').isDisabled()).toBe(true)
  await field.fill(' Tuesday ')
  await field.press('Enter')
  await expect
    .poll(() => bridge.callsOf('answerClarification'))
    .toEqual([
      [paused.taskId, 'Ask for a meeting', false],
      [paused.taskId, 'Tuesday', false],
    ])
})

test('The finished tasks go on as one scrolls, and the filter looks through all', async ({ open }) => {
  const all = manyTasks(500).map((task, index) => ({
    ...task,
    title: `Task ${index}`,
    state: index % 2 ? ('completed' as const) : ('cancelled' as const),
    updatedAt: minutesAgo(index),
    endedAt: minutesAgo(index),
  }))
  const { page } = await open({
    route: { view: 'done' },
    answers: {
      listTasks: () => all.slice(0, 300),
      listDoneTasks: ({ after, state }) => {
        const wanted = all.filter(task => !state || task.state === state)
        const next = wanted.findIndex(({ id }) => id === after?.id) + 1
        return wanted.slice(next, next + DONE_PAGE)
      },
    },
  })
  const oldest = async (title: string) => {
    const row = page.locator('.task-row', { hasText: title })
    await expect
      .poll(async () => {
        await page.locator('main').evaluate(main => main.scrollTo(0, main.scrollHeight))
        return row.count()
      })
      .toBe(1)
  }
  await oldest('Task 499')
  await page.getByRole('radio', { name: 'Cancelled' }).click()
  await oldest('Task 498')
  expect(await page.locator('.task-row').count()).toBe(250)

  // Who looks for an older one looks at several.
  const row = page.locator('.task-row', { hasText: 'Task 440' })
  await row.scrollIntoViewIfNeeded()
  await row.click()
  await row.waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
  await expect.poll(() => row.evaluate(isInSight)).toBe(true)
  expect(await page.getByRole('radio', { name: 'Cancelled' }).isChecked()).toBe(true)
})

test('Open tasks are controlled in their list, those that need the user first', async ({ open }) => {
  const cancelled: TaskView = { ...HEADLINES, state: 'cancelled', updatedAt: minutesAgo(0) }
  const { page, bridge, send } = await open({
    route: { view: 'now' },
    answers: { cancelTask: () => cancelled },
  })
  const titles = await page.getByRole('article').evaluateAll(cards => cards.map(({ ariaLabel }) => ariaLabel))
  expect(titles).toEqual([
    INVOICES.title,
    'Draft a reply to the landlord',
    HEADLINES.title,
    'Plan the week from my calendar',
    'Back up the studio folder',
    'Fill in the travel expenses',
    'Compare three phone contracts',
  ])
  const headlines = card(page, HEADLINES.title)
  await headlines.getByRole('button', { name: 'Cancel' }).click()
  await headlines.getByRole('button', { name: 'Keep' }).click()
  expect(bridge.callsOf('cancelTask')).toEqual([])
  await headlines.getByRole('button', { name: 'Cancel' }).click()
  await headlines.getByRole('button', { name: 'Yes, cancel' }).click()
  await headlines.waitFor({ state: 'detached' })

  await send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  const resumes = page.getByRole('button', { name: 'Resume' })
  expect(await resumes.evaluateAll(isDisabled)).toEqual([true, true])
})

test('A task that waits for a paused specialist needs the user, and leads to a step that has to be checked', async ({
  open,
}) => {
  const waiting = (id: string, isToCheck: boolean) =>
    sampleTask({
      id,
      title: id,
      state: 'waiting_for_resource',
      stateReason: 'Waiting for the clerk',
      cause: {
        kind: 'specialist_paused',
        taskId: 'of_clerk',
        agentName: 'Clerk',
        why: isToCheck ? 'Check the result of that step.' : 'Resume to let it go on.',
        recorded: '',
        isToCheck,
      },
    })
  const tasks = [waiting('At its limit', false), waiting('Cut off', true)]
  const { page, bridge } = await open({
    route: { view: 'needs' },
    answers: {
      listTasks: () => tasks,
      listPendingApprovals: () => [],
      listOpenQuestions: () => [],
      resumeTask: () => sampleTask({ id: 'At its limit', state: 'queued' }),
    },
  })
  const limited = card(page, 'At its limit')
  await limited.getByText('Waiting for Clerk, which is paused: Resume to let it go on.').waitFor()
  expect(await lookAt(page, 'paused-specialist')).toEqual([])
  await limited.getByRole('button', { name: 'Resume' }).click()
  await limited.waitFor({ state: 'detached' })
  await card(page, 'Cut off').getByRole('button', { name: 'Resume' }).click()
  await expect.poll(() => bridge.callsOf('getTaskDetail').flat()).toContain('of_clerk')
  expect(bridge.callsOf('resumeTask')).toEqual([['At its limit']])
})

test('The keyboard moves between the tabs, and the filter lasts as long as the screen', async ({ open }) => {
  const yesterday = { endedAt: minutesAgo(1440), updatedAt: minutesAgo(1440) }
  const { page, go } = await open({
    route: { view: 'now' },
    answers: {
      listTasks: () => [
        sampleTask({ title: 'Ended yesterday', createdAt: minutesAgo(1), ...yesterday }),
        sampleTask({ title: 'Ended today', createdAt: minutesAgo(2000) }),
      ],
    },
  })
  const selected = () => page.getByRole('tab', { selected: true })
  await selected().focus()
  for (const [key, tab] of [
    ['ArrowLeft', 'Done'],
    ['ArrowRight', 'Now'],
    ['End', 'Done'],
    ['Home', 'Now'],
    ['ArrowRight', 'Needs you\n2'],
    ['ArrowRight', 'Done'],
  ] as const) {
    await page.keyboard.press(key)
    expect([await selected().innerText(), await selected().evaluate(isFocused)]).toEqual([tab, true])
  }
  expect(await page.locator('.task-row .grow').allInnerTexts()).toEqual(['Ended today', 'Ended yesterday'])
  await page.getByRole('radio', { name: 'Not completed' }).click()
  await page.getByText('No finished tasks here.').waitFor()
  await go({ view: 'needs' })
  await go({ view: 'done' })
  await page.getByText('No finished tasks here.').waitFor()
  await go({ view: 'home' })
  await go({ view: 'done' })
  expect(await page.getByRole('radio', { checked: true }).innerText()).toBe('All')
})

function isDisabled(buttons: readonly Element[]): readonly boolean[] {
  return buttons.map(element => element.matches(':disabled'))
}
