import { once } from 'node:events'
import { setTimeout } from 'node:timers/promises'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { ModelRequest } from '../agent/contract.ts'
import { ScriptedProvider, type ScriptedTurn } from '../agent/ScriptedProvider.ts'
import { answer, TestTools, testTool } from '../testing/testTools.ts'
import { call, finish, specialist } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'
import { whyPaused } from './whyPaused.ts'

const look = testTool('look')

/** The last message of a request as text. */
function lastOf(request: ModelRequest | undefined): string {
  return JSON.stringify(request?.messages.at(-1))
}

it('reminds a model that stops without a call twice, and then takes its last words as the result', async () => {
  const model = new ScriptedProvider([{ text: 'Hm.' }, { text: 'Well.' }, { text: 'It is 42.' }])
  const { engine } = await testEngine({ model })
  const { id } = engine.createTask({ intent: 'What is it?' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'completed',
    result: { summary: 'Hm.\n\nWell.\n\nIt is 42.', verification: 'unverified' },
  })
  expect(lastOf(model.requests[2])).toContain('you ended your turn without calling task_complete')
})

it('tells a model what never happened before it takes its last words as the result', async () => {
  const model = new ScriptedProvider([...Array(3).fill({ text: 'I sent it.' }), { text: 'It was not sent.' }])
  const left = ['The page had given up, so nothing was sent.']
  const provider = Object.assign(new TestTools([]), { id: 'pages', finish: async () => left.shift() })
  const { engine } = await testEngine({ model, providers: [provider] })
  const { id } = engine.createTask({ intent: 'Send it' })
  await engine.idle()
  expect(lastOf(model.requests[3])).toContain('Velmora: The page had given up')
  expect(engine.getTaskDetail(id)?.task.result?.summary).toBe('It was not sent.')
})

const FULL = { tokens: 8_000, context: 8_192, cutAnswer: true }

it.each<[string, ScriptedTurn, number]>([
  ['gave no answer, 3 times in a row', {}, 3],
  ['only thinks', { stopReason: 'max_tokens', gotNowhere: 'thinks' }, 2],
  ['only repeats itself', { ...call('look'), stopReason: 'max_tokens', gotNowhere: 'repeats' }, 2],
  // Each answer is asked for once more, in case a shorter request leaves it more room.
  ['has too little room left to answer', { text: 'First', stopReason: 'max_tokens', roomTaken: FULL }, 4],
])('pauses when the model %s, and goes on when the user resumes it', async (words, turn, steps) => {
  const model = new ScriptedProvider([...Array(steps).fill(turn), finish('Done.')])
  const { engine } = await testEngine({ model })
  const { id } = engine.createTask({ intent: 'What is it?' })
  await engine.idle()
  expect(model.stepsTaken).toBe(steps)
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'paused',
    pauseReason: 'error',
    passingReason: null,
    stateReason: expect.stringContaining(words),
  })
  engine.resumeTask(id)
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
})

it.each<[string, readonly string[], boolean]>([
  ['looks the same up', ['look'], false],
  ['presses, and each time finds the page as it was', ['press', 'look'], false],
  ['presses without a look', ['press'], true],
  ['waits in between', ['look', 'wait'], true],
])('notices when a model %s', async (_, round, goesOn) => {
  const press = testTool('press', { class: 'input', category: 'browser' })
  const turns = Array.from({ length: 6 }, () =>
    round.map(tool => call(tool, tool === 'wait' ? { seconds: 0.1 } : {})),
  )
  const model = new ScriptedProvider([...turns.flat(), finish('Done.')])
  const { engine } = await testEngine({ model, tools: [look, press] })
  const { id } = engine.createTask({ intent: 'Look', autonomy: 'guided' })
  await engine.idle()
  for (const approval of engine.listPendingApprovals())
    engine.decideApproval(approval.id, 'approve', { kind: 'local' })
  await engine.idle()
  const { task } = engine.getTaskDetail(id) ?? {}
  expect(task?.state).toBe(goesOn ? 'completed' : 'paused')
  if (!goesOn)
    expect(task?.stateReason).toMatch(/the same step 5 times in a row.*: Use \w+(?:, then Use \w+)?\. Resume/)
})

it('names the connection whose tools leave a model no room', async () => {
  const description = 'Does one of very many things. '.repeat(10)
  const tools = Array.from({ length: 40 }, (_, i) =>
    testTool(`thing_${i}`, { description, connectionId: 'c1' }),
  )
  const tooLong = new Error('prompt is too long')
  const script = new ScriptedProvider(() => {
    throw tooLong
  })
  const model = Object.assign(script, { context: 4_096, isTooLong: (error: unknown) => error === tooLong })
  const { engine } = await testEngine({ model, tools, agents: [specialist('clerk', { accounts: ['c1'] })] })
  const { id } = engine.createTask({ intent: 'Say hello', agentId: 'clerk' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'paused',
    crowdedBy: { id: 'c1', name: 'Test' },
    stateReason: expect.stringMatching(/^The tools of Test leave .* under Settings → Connections/),
  })
})

it('never runs a call that the output limit cut off, and tells the model', async () => {
  const model = new ScriptedProvider([{ ...call('look'), stopReason: 'max_tokens' }, finish('Done.')])
  const { engine } = await testEngine({ model, tools: [look] })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.toolCalls[0]).toMatchObject({ state: 'failed', attempt: 0 })
  expect(lastOf(model.requests[1])).toContain('Not run — your reply hit the output limit')
})

it('leaves no call open that follows the end of the task in the same turn', async () => {
  const { engine } = await testEngine({
    script: [view => ({ toolCalls: [...finish('Done.')(view).toolCalls, ...call('look').toolCalls] })],
    tools: [look],
  })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  const detail = engine.getTaskDetail(id)
  expect(detail?.task.state).toBe('completed')
  expect(detail?.toolCalls.map(call => call.state)).toEqual(['succeeded', 'cancelled'])
})

it('fails a task that the model declines', async () => {
  const refusal = { category: 'cyber', explanation: null }
  const { engine } = await testEngine({ script: [{ stopReason: 'refusal', refusal }] })
  const { id } = engine.createTask({ intent: 'Do harm' })
  await engine.idle()
  const error = 'The model declined to continue this task (cyber).'
  expect(engine.getTaskDetail(id)?.task).toMatchObject({ state: 'failed', error })
})

it.each([
  [{ status: 503 }, 2, { state: 'paused', passingReason: 'overloaded' }],
  [{ status: 401 }, 1, { state: 'paused', passingReason: 'model_off' }],
  [{ status: 400, message: 'bad' }, 1, { state: 'failed', error: 'Model request failed: bad' }],
])('after the error %o asks %i times and leaves the task %o', async (error, asked, left) => {
  let steps = 0
  const model = new ScriptedProvider(() => {
    steps++
    throw Object.assign(new Error(), error)
  })
  const { engine } = await testEngine({ model })
  const { id } = engine.createTask({ intent: 'Ask' })
  await engine.idle()
  expect(steps).toBe(asked)
  expect(engine.getTaskDetail(id)?.task).toMatchObject(left)
  if (left.state !== 'paused') return
  expect(engine.resumeTask(id)).toMatchObject({ pauseReason: null, passingReason: null })
  await engine.idle()
})

it('pauses at a limit of the task, and goes on by one further helping when the user resumes it', async () => {
  const model = new ScriptedProvider((_, step) =>
    step < 4 ? call('look') : call('task_note', { message: 'So far.' }),
  )
  const { engine } = await testEngine({ model, tools: [look] })
  const { id } = engine.createTask({ intent: 'Look on', budget: { maxSteps: 2 } })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    state: 'paused',
    pauseReason: 'budget',
    stateReason: 'Step limit reached: 2 of 2 model steps. Raise the budget or resume to continue.',
  })
  engine.resumeTask(id)
  await engine.idle()
  expect(model.requests).toHaveLength(4)
  expect(lastOf(model.requests[2])).toContain('the user resumed it. Work efficiently.')
  expect(engine.getTaskDetail(id)?.task).toMatchObject({ state: 'paused', budget: { maxSteps: 4 } })
})

it.each([
  ['a clock that is set anew', Date],
  ["the computer's sleep", performance],
])('takes %s for no work', async (_, clock) => {
  const now = clock.now.bind(clock)
  const setAhead = () => {
    vi.spyOn(clock, 'now').mockImplementation(() => now() + 86_400_000)
    return call('look')
  }
  onTestFinished(() => void vi.restoreAllMocks())
  const { engine } = await testEngine({ script: [setAhead, finish('Done.')], tools: [look] })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({ state: 'completed' })
})

it('shows the images of a result once, and stores none when the task has ended', async () => {
  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'UE5H' } as const
  const screenshot = testTool('screenshot', { run: () => answer('A screen.', { content: [image] }) })
  const model = new ScriptedProvider([call('screenshot'), finish('Seen.')])
  const { engine, store } = await testEngine({ model, tools: [screenshot] })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(lastOf(model.requests[1])).toContain('UE5H')
  expect(JSON.stringify([engine.getTaskDetail(id), store.listMessages(id)])).not.toContain('UE5H')
})

it('stores an error together with the failure of its task', async () => {
  const { engine, store } = await testEngine({ script: [] })
  const heard: unknown[] = []
  engine.subscribe(message => {
    if (message.type === 'task.event' && message.event.kind === 'error')
      heard.push(store.getTask(message.event.taskId)?.state)
  })
  engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(heard).toEqual(['failed'])
})

it('stores a step with all of its calls or not at all, and goes on once the disk has room', async () => {
  const { engine, store } = await testEngine({
    tools: [look],
    script: [call('look'), call('look'), finish('Seen.')],
  })
  const insert = vi.spyOn(store, 'insertToolCall').mockImplementation(() => {
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 })
  })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(store.getTask(id)?.state).toBe('paused')
  expect(store.listMessages(id).map(({ message }) => message.role)).toEqual(['user'])
  insert.mockRestore()
  engine.resumeTask(id)
  await engine.idle()
  expect(store.getTask(id)?.state).toBe('completed')
})

it('takes a step that is done as done, also when its note can not be stored', async () => {
  const write = testTool('write', {
    run: (_, ctx) => {
      const full = vi.spyOn(store, 'appendEvent').mockImplementation(() => {
        throw new Error('database or disk is full')
      })
      ctx.log('Wrote it.')
      full.mockRestore()
      return answer('Written.')
    },
  })
  const { engine, store } = await testEngine({ tools: [write], script: [call('write'), finish('Done.')] })
  const { id } = engine.createTask({ intent: 'Write' })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.toolCalls[0]?.state).toBe('succeeded')
})

it('keeps what a step cost also when the task can not go on after it', async () => {
  const { engine, store } = await testEngine({
    agents: [specialist('gone')],
    tools: [look],
    script: () => {
      store.deleteAgent('gone')
      return { ...call('look'), costUsd: 0.5 }
    },
  })
  const { id } = engine.createTask({ intent: 'Look', agentId: 'gone' })
  await engine.idle()
  const task = { state: 'failed', error: 'Agent gone not found.', usage: { costUsd: 0.5, modelCalls: 1 } }
  expect(store.getTask(id)).toMatchObject(task)
  expect(store.sumUsage({ since: '', agentId: 'gone' })).toBe(0.5)
})

it('keeps a secret out of the title also where the title ends in the middle of it', async () => {
  const { engine } = await testEngine({})
  const { title } = engine.createTask({
    intent: `${'Sign in. '.repeat(11)}ghp_${'abcdef'.repeat(6)}`,
    start: false,
  })
  expect(title).toBe(`${'Sign in. '.repeat(11)}[REDACTED]`)
})

it('keeps what a model said that can’t end its task', async () => {
  const input = { outcome: 'finished', summary: 'All 12 photos are sorted.' }
  const { engine, store } = await testEngine({ script: Array(20).fill(call('task_complete', input)) })
  const { id } = engine.createTask({ intent: 'Sort my photos' })
  await engine.idle()
  const { cause, stateReason, pauseReason, passingReason } = store.getTask(id) ?? {}
  expect(cause).toMatchObject({ kind: 'repeated_failure', step: null, said: 'All 12 photos are sorted.' })
  expect([pauseReason, passingReason]).toEqual(['error', null])
  expect(whyPaused({ stateReason: stateReason ?? null, cause })).toMatch(
    /^The model has tried to end this task 5 times/,
  )
})

it('leaves the task to the user when the same step fails again and again', async () => {
  const look = testTool('look', { run: () => ({ ...answer(''), ok: false, error: 'Nothing is there' }) })
  const { engine, store } = await testEngine({ script: Array(20).fill(call('look')), tools: [look] })
  const { id } = engine.createTask({ intent: 'Look' })
  await engine.idle()
  expect(store.listToolCalls(id)).toHaveLength(5)
  expect(store.getTask(id)).toMatchObject({
    state: 'paused',
    stateReason: expect.stringContaining('5 times in a row: Use look. Nothing is there. Resume'),
  })
  engine.resumeTask(id)
  await engine.idle()
  expect(store.listToolCalls(id)).toHaveLength(6)
})

it('lets a program take its time, which the user can end without ending the task', async () => {
  const copy = testTool('copy', {
    class: 'input',
    mayTakeHours: true,
    run: async (_, { stopped }) => {
      if (stopped) await once(stopped, 'abort')
      return answer('3 of 9 copied')
    },
  })
  const { engine } = await testEngine({
    script: [call('copy'), finish('It is noon.'), finish('Three are copied.')],
    tools: [copy],
    options: { programSlotMs: 100 },
  })
  const { id } = engine.createTask({ intent: 'Copy them', budget: { maxDurationMs: 1_500 } })
  const stepOf = () => engine.getTaskDetail(id)?.toolCalls[0]
  await vi.waitFor(() => expect(stepOf()?.state).toBe('executing'), 10_000)
  // Others needn't wait for it.
  const other = engine.createTask({ intent: 'What time is it?' })
  await vi.waitFor(() => expect(engine.getTaskDetail(other.id)?.task.state).toBe('completed'), 10_000)
  await setTimeout(1_600)
  engine.stopCall(stepOf()?.id ?? '')
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({ state: 'completed' })
})
