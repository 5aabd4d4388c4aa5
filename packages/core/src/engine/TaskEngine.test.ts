import { expect, it } from 'vitest'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import { answer, testTool } from '../testing/testTools.ts'
import { call, finish } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

const here = { kind: 'local' } as const

it('runs a task from a plain request to a result graded by the evidence that it cites', async () => {
  const written: unknown[] = []
  const { engine, store } = await testEngine({
    script: [
      call('look'),
      call('write', { text: 'hello' }),
      finish('Wrote it.', 'The note is written', 'The mail is sent'),
    ],
    tools: [
      testTool('look', { run: () => answer('an empty folder') }),
      testTool('write', {
        class: 'write_local',
        run: ({ text }) => {
          written.push(text)
          return answer('written', { verification: { passed: true, method: 're-read', detail: 'same' } })
        },
      }),
    ],
  })
  const { id } = engine.createTask({ intent: '  Write   a note ', successCriteria: ['The note is written'] })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    title: 'Write a note',
    state: 'awaiting_approval',
    stateReason: 'Waiting for your approval: Use write',
  })
  expect(written).toEqual([])

  const [approval] = engine.listPendingApprovals()
  engine.decideApproval(approval?.id ?? '', 'approve', here)
  await engine.idle()
  expect(written).toEqual(['hello'])
  const detail = engine.getTaskDetail(id)
  expect(detail?.task).toMatchObject({
    state: 'completed',
    stateReason: 'Verified: 1 of 1 criteria checked against recorded results.',
    result: { summary: 'Wrote it.', verification: 'verified' },
    usage: { modelCalls: 3, toolCalls: 3 },
  })
  // The last call from its proposal to the end of the task.
  expect(detail?.events.slice(-7).map(event => event.kind)).toEqual([
    'usage',
    'tool.proposed',
    'tool.decision',
    'tool.started',
    'tool.finished',
    'task.state',
    'verification',
  ])
  expect(store.listMessages(id)).toHaveLength(6)
})

it('asks the user, takes the answer while paused, and goes on only when resumed', async () => {
  const { engine } = await testEngine({
    script: [
      { toolCalls: [{ name: 'task_ask_user', input: { question: 'Which one?' } }] },
      view => finish(view.lastToolResults()[0]?.text ?? '')(view),
    ],
  })
  const { id } = engine.createTask({ intent: 'Pick one' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'awaiting_clarification',
    stateReason: 'Question for you: “Which one?”',
  })
  engine.pauseTask(id)
  expect(() => engine.answerClarification(id, '  ')).toThrow('The answer is empty.')
  expect(engine.answerClarification(id, ' For the sign: Password: guest-2026-welcome ').state).toBe('paused')
  engine.resumeTask(id)
  await engine.idle()
  const task = engine.getTaskDetail(id)?.task
  expect(task?.state).toBe('completed')
  expect(task?.result?.summary).toMatch(
    /^call_id: \S+\nstatus: ok\n\nThe user answered: For the sign: Password: guest-2026-welcome$/,
  )
})

it.each([
  ['hunter2', 'user', false],
  ['The blue one', 'user_decided', true],
  ['4006381333908 of 04.11.2026', 'user_decided', true],
  ['4111 1111 1111 1111 12/27 123', 'user_decided', false],
  ['٤١١١١١١١١١١١١١١١', 'user_decided', false],
  ['Skip the mail', 'user', true],
] as const)(
  'tells no secret that was asked for, but what was offered or is none: %s',
  async (answer, from, isTold) => {
    const question = 'Velmora needs your mail password to go on.'
    const { engine, store } = await testEngine({
      script: [
        { toolCalls: [{ name: 'task_ask_user', input: { question, options: ['Skip the mail'] } }] },
        finish('Done.'),
      ],
    })
    const { id } = engine.createTask({ intent: 'Read my mail' })
    await engine.idle()
    const give = () => engine.answerClarification(id, answer, from)
    if (isTold) give()
    else expect(give).toThrow(/never (?:needed|passed on)/)
    await engine.idle()
    const [asked] = store.listToolCalls(id)
    expect(asked?.passedOn).toBe(isTold && from === 'user_decided' ? true : undefined)
    expect(asked?.state).toBe(isTold ? 'succeeded' : 'awaiting_answer')
    expect(JSON.stringify([store.listMessages(id), engine.getTaskDetail(id)]).includes(answer)).toBe(isTold)
  },
)

it('grants what the user approved to the task, and to later ones when asked to remember', async () => {
  const open = (site: string) => ({ toolCalls: [{ name: 'open', input: { site } }] })
  const { engine } = await testEngine({
    tools: [
      testTool('open', {
        classify: ({ site }) => ({
          class: 'navigate',
          summary: `Open ${site}`,
          targets: [{ kind: 'url', value: String(site) }],
          consequential: false,
          reversible: true,
          needsForeground: false,
        }),
      }),
    ],
    script: view =>
      view.messages.length < 5 ? open(`https://news.example/${view.messages.length}`) : finish('Read.')(view),
  })
  const first = engine.createTask({ intent: 'Read' }).id
  const beside = engine.createTask({ intent: 'Read, too' }).id
  await engine.idle()
  const [approval] = engine.listPendingApprovals()
  expect(approval?.preview).toBe(
    'Open https://news.example/1\nurl: https://news.example/1\nWhy Velmora is asking: First use of url "https://news.example/1", which is not in this agent\'s allowed list.',
  )
  engine.decideApproval(approval?.id ?? '', 'approve', here, { remember: true })
  const second = engine.createTask({ intent: 'Read again' }).id
  await engine.idle()
  for (const id of [first, beside, second]) expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
  expect(engine.getTaskDetail(beside)?.approvals).toMatchObject([{ state: 'superseded' }])
  expect(engine.getTaskDetail(second)?.approvals).toEqual([])
})

it('pauses a task whose approval expired, also when the decision comes before anybody noticed', async () => {
  let now = Date.now()
  const { engine, store } = await testEngine({
    tools: [testTool('write', { class: 'write_local' })],
    script: () => call('write'),
    clock: { now: () => new Date(now) },
  })
  const { id } = engine.createTask({ intent: 'Write' })
  await engine.idle()
  now += engine.options.approvalTtlMs
  const approvalId = engine.listPendingApprovals()[0]?.id ?? ''
  expect(() => engine.decideApproval(approvalId, 'approve', here)).toThrow('Approval has expired.')
  expect(engine.getTaskDetail(id)).toMatchObject({
    task: { state: 'paused', pauseReason: 'approval_expired' },
    approvals: [{ state: 'expired' }],
  })
  engine.resumeTask(id)
  await engine.idle()
  expect(engine.listPendingApprovals()).toHaveLength(1)
  expect(engine.getTaskDetail(id)?.task.pendingNotes.at(-1)).toMatch(
    /^A new day has begun\. Today is \w+day, \d/,
  )
  // Once for all runs of that day.
  for (let calls = 0; calls < 2; calls++) {
    engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', here)
    await engine.idle()
  }
  expect(JSON.stringify(store.listMessages(id)).match(/A new day/g)).toHaveLength(1)
})

it('keeps a task that was resumed before its old run had ended', async () => {
  let steps = 0
  const { engine } = await testEngine({
    script: () => (steps++ === 0 ? { delayMs: 5_000, text: 'Late.' } : { text: 'Now.' }),
  })
  const { id } = engine.createTask({ intent: 'Work' })
  await expect.poll(() => steps).toBe(1)
  engine.pauseTask(id)
  expect(engine.resumeTask(id).state).toBe('queued')
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
})

it('cancels a task with all that it waits for', async () => {
  const { engine } = await testEngine({
    tools: [testTool('write', { class: 'write_local' })],
    script: () => call('write'),
  })
  const { id } = engine.createTask({ intent: 'Write' })
  await engine.idle()
  expect(engine.cancelTask(id)).toMatchObject({ state: 'cancelled', stateReason: 'Cancelled by you.' })
  expect(engine.getTaskDetail(id)).toMatchObject({
    toolCalls: [{ state: 'cancelled' }],
    approvals: [{ state: 'superseded' }],
  })
  expect(() => engine.resumeTask(id)).toThrow('A cancelled task cannot be resumed.')
})

it('answers with the record as scheduling left it', async () => {
  const notReady = { ok: false, reason: 'No model is running.' } as const
  const model = Object.assign(new ScriptedProvider([]), { ready: () => notReady })
  const { engine } = await testEngine({ model })
  const paused = { state: 'paused', stateReason: notReady.reason }
  const task = engine.createTask({ intent: 'Work' })
  expect(task).toMatchObject(paused)
  await engine.idle()
  expect(engine.resumeTask(task.id)).toMatchObject(paused)
})

it('pauses the task at the mouse and keyboard when the screen is locked', async () => {
  const { engine } = await testEngine({
    tools: [testTool('click', { class: 'input', background: false, run: () => new Promise(() => {}) })],
    script: () => call('click'),
  })
  const { id } = engine.createTask({ intent: 'Click' })
  await expect.poll(() => engine.foregroundOwner()?.id).toBe(id)
  engine.setDesktopAvailability(false, 'the screen is locked')
  const stateReason = 'Paused: the screen is locked. Resume when you are back.'
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'paused',
    pauseReason: 'screen_locked',
    stateReason,
  })
  engine.resumeTask(id)
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task.stateReason).toBe('Waiting for your approval: Use click')
})
