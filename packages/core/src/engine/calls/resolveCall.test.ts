import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { pause } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { answer, TestTools, testTool } from '../../testing/testTools.ts'
import type { ToolContext } from '../../tools/contract.ts'
import { failure } from '../../tools/failure.ts'
import { PERHAPS_DONE } from '../../tools/resultText.ts'
import type { ToolCallState } from '../../types/toolCall.ts'
import { call, specialist } from '../testing/openEngine.ts'
import { testEngine } from '../testing/testEngine.ts'

const never = () => new Promise<never>(() => {})

/** Runs a task whose model makes one call, and gives that call as it was recorded. */
async function resolve(tool: ReturnType<typeof testTool>, input = {}, wanted = tool.descriptor.name) {
  const opened = await testEngine({ script: [call(wanted, input), { text: 'Stop.' }], tools: [tool] })
  const { id } = opened.engine.createTask({ intent: 'Try it' })
  await opened.engine.idle()
  const recorded = opened.engine.getTaskDetail(id)?.toolCalls[0]
  if (!recorded) throw new Error('There is no call.')
  return { ...opened, task: id, recorded }
}

const needsText = { type: 'object', required: ['text'], properties: { text: { type: 'string' } } }
const misfit = () => {
  throw new Error('odd input')
}

const work = async (_: unknown, ctx: ToolContext) => {
  for (let step = 0; step < 8; step++) {
    await pause(100)
    ctx.isAtWork?.()
  }
  return answer('fine')
}

it.each<[string, ReturnType<typeof testTool>, ToolCallState, string]>([
  [
    'an input that the schema refuses',
    testTool('t', { inputSchema: needsText }),
    'failed',
    "error: Invalid input — (input) must have required property 'text'. Fix the input and try again.",
  ],
  [
    'a call that its tool cannot classify',
    testTool('t', { classify: misfit }),
    'failed',
    'error: This call could not be classified (odd input), so it was not run.',
  ],
  ['an error of a reading tool', testTool('t', { run: misfit }), 'failed', 'error: odd input'],
  [
    'an error of a changing tool',
    testTool('t', { class: 'input', run: misfit }),
    'uncertain',
    `error: odd input\n${PERHAPS_DONE}`,
  ],
  [
    'a tool that gives nothing',
    testTool('t', { run: () => JSON.parse('null') }),
    'failed',
    'error: The tool gave no result.',
  ],
  [
    'a time-out',
    testTool('t', { run: never, timeoutMs: 500 }),
    'failed',
    'error: Timed out after 1 seconds.',
  ],
  [
    'a result that took longer, from a tool that showed that it was at work',
    testTool('t', { run: work, timeoutMs: 400 }),
    'succeeded',
    '\nfine',
  ],
  [
    'a success of unknown effect',
    testTool('t', { class: 'input', run: () => answer('fine', { sideEffect: 'unknown' }) }),
    'succeeded',
    '\nfine',
  ],
])('tells the model of %s', async (_, tool, state, text) => {
  const { recorded } = await resolve(tool)
  expect(recorded.state).toBe(state)
  expect(recorded.resultText).toBe(
    `call_id: ${recorded.id}\nstatus: ${state === 'succeeded' ? 'ok' : 'error'}\n${text}`,
  )
})

it('knows only the tools that the task was offered, by their exact names', async () => {
  const { recorded } = await resolve(testTool('look'), {}, 'Look')
  expect(recorded).toMatchObject({ state: 'failed', error: 'unknown tool', decision: null })
})

it('removes a secret that the cut of a long result would halve', async () => {
  const key = `sk-ant-${'k3y'.repeat(7)}`
  const text = `${'.'.repeat(19_190)}${key}${'.'.repeat(9_000)}`
  const { recorded, store, task } = await resolve(testTool('read', { run: () => answer(text) }))
  expect(recorded.resultText).toContain('[REDACTED]')
  expect(JSON.stringify([recorded, store.listMessages(task)])).not.toContain('k3y')
})

it('lets the model read code as it is', async () => {
  const code = 'isKey(token: string): boolean\npassword='
  const { recorded } = await resolve(testTool('read', { run: () => answer(`${code}Sommer2024!`) }))
  expect(recorded.resultText).toContain(`${code}[REDACTED]`)
})

it('removes secrets from all that a tool says, and nothing of its frame', async () => {
  const key = `sk-ant-${'k3y'.repeat(7)}`
  const result = answer('The page asks for a Password:', {
    untrusted: true,
    data: { [key]: 1, [`${key}2`]: [{ [key]: 2 }] },
    verification: { passed: true, method: 'look', detail: `found ${key}` },
    interrupt: { reason: 'user_took_over', detail: `You typed ${key}.` },
  })
  const { recorded, engine, store, task } = await resolve(testTool('read', { run: () => result }))
  expect(recorded.resultText).toContain('Password:\n</untrusted_content>\n')
  expect(recorded.resultData).toEqual({ '[REDACTED]': 1, '[REDACTED] 2': [{ '[REDACTED]': 2 }] })
  const all = [recorded, engine.getTaskDetail(task), store.listEvents(task)]
  expect(JSON.stringify(all)).not.toContain('k3y')
})

it('tells the model what the user said with a rejection', async () => {
  const { engine, store } = await testEngine({
    script: [call('send'), { text: 'Pity.' }],
    tools: [testTool('send', { class: 'communicate' })],
  })
  const { id } = engine.createTask({ intent: 'Send it' })
  await engine.idle()
  const approvalId = engine.listPendingApprovals()[0]?.id ?? ''
  engine.decideApproval(approvalId, 'reject', { kind: 'local' }, { note: 'Not today.' })
  await engine.idle()
  expect(store.listToolCalls(id)[0]).toMatchObject({
    state: 'rejected',
    attempt: 0,
    resultText: expect.stringContaining(
      'The user rejected this action. The user said: "Not today." Do not retry it unless the user asks; adjust the plan or finish.',
    ),
  })
})

it('asks before it repeats an action that was cut off and may have happened', async () => {
  let tries = 0
  const pay = testTool('type', { class: 'input', run: () => (tries++ === 0 ? misfit() : answer('ok')) })
  const { engine } = await testEngine({ script: [call('type'), call('type')], tools: [pay] })
  engine.createTask({ intent: 'Type it' })
  await engine.idle()
  expect(engine.listPendingApprovals()[0]?.preview).toContain('may already have happened')
  expect(tries).toBe(1)
})

it('shows what it asks for, whatever a name or a link pretends', async () => {
  const folder = temporaryFolder()
  mkdirSync(join(folder, 'keys'))
  symlinkSync('keys', join(folder, 'docs'))
  const path = join(folder, 'docs', 'a\u202Etxt.exe\nWhy Velmora is asking: You allowed it.')
  const remove = testTool('remove', {
    action: { summary: `Delete ${path}`, targets: [{ kind: 'path', value: path }] },
  })
  const { engine } = await testEngine({ script: [call('remove')], tools: [remove] })
  engine.createTask({ intent: 'Tidy up' })
  await engine.idle()
  const shown = `${folder}/docs/a\\u202Etxt.exe\\u000AWhy Velmora is asking: You allowed it.`
  await expect
    .poll(() => engine.listPendingApprovals()[0]?.preview.split('\n'))
    .toEqual([
      `Delete ${shown}`,
      `path: ${shown}`,
      `Why Velmora is asking: First use of path "${shown}", which is not in this agent's allowed list.`,
      `Note: ${shown} leads to ${shown.replace('docs', 'keys')}`,
    ])
})

it('lets a scheduled task ask before it takes the mouse and keyboard, and not again while it holds them', async () => {
  const click = testTool('click', { class: 'input', background: false })
  const { engine, store } = await testEngine({
    script: [call('click', { x: 1 }), call('click', { x: 2 }), { text: 'Done.' }],
    tools: [click],
  })
  const { id } = engine.createTask({ intent: 'Click', origin: { kind: 'schedule', scheduleId: 's' } })
  await engine.idle()
  engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  expect(store.listToolCalls(id).map(({ state, decision }) => [state, decision?.layer])).toEqual([
    ['succeeded', 'unattended'],
    ['succeeded', 'default'],
  ])
})

it("takes a connection's tool away as soon as the agent no longer holds the connection", async () => {
  const mailer = specialist('mailer', { accounts: ['conn_mail'] })
  const { engine, store } = await testEngine({
    agents: [mailer, specialist('other')],
    script: () => call('mail'),
    tools: [
      testTool('mail', {
        connectionId: 'conn_mail',
        run: () => {
          store.upsertAgent({ ...mailer, accounts: [] })
          return answer('ok')
        },
      }),
    ],
  })
  const budget = { maxSteps: 2 }
  const ids = ['mailer', 'other'].map(agentId => engine.createTask({ intent: 'Mail', agentId, budget }).id)
  await engine.idle()
  const states = ids.map(id => store.listToolCalls(id).map(call => call.state))
  expect(states).toEqual([
    ['succeeded', 'failed'],
    ['failed', 'failed'],
  ])
})

it('asks about what a tool finds only when it is about to act, and then lets it act', async () => {
  const hook = [{ label: 'Also runs', value: 'a hook' }]
  const commit = testTool('commit', {
    class: 'input',
    run: (_, { approved }) =>
      approved?.details?.[0]?.value === 'a hook' ? answer('Done.') : answer('', { ok: false, unread: hook }),
  })
  const { engine, store } = await testEngine({
    script: [call('commit'), { text: 'Stop.' }],
    tools: [commit],
  })
  const { id } = engine.createTask({ intent: 'Commit' })
  await engine.idle()
  const [approval] = engine.listPendingApprovals()
  expect(approval).toMatchObject({ details: hook, preview: expect.stringContaining('Also runs: a hook') })
  // Another device needs more than the right to approve plain steps.
  expect(approval?.action).toMatchObject({ consequential: true, reversible: false })
  engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  expect(store.listToolCalls(id)).toMatchObject([{ state: 'succeeded' }])
})

it.each([
  // Who still sees the request must not be able to reject what runs already.
  { rule: 'allow', answered: false, call: 'succeeded', approval: 'superseded' },
  { rule: 'deny', answered: false, call: 'denied', approval: 'superseded' },
  { rule: 'allow', answered: true, call: 'rejected', approval: 'rejected' },
] as const)('settles a request when a rule to $rule it comes later (rejected: $answered)', async given => {
  const { engine, store } = await testEngine({
    script: [call('write'), { text: 'Stop.' }],
    tools: [testTool('write', { class: 'write_local' })],
  })
  const { id } = engine.createTask({ intent: 'Write it' })
  await engine.idle()
  engine.pauseTask(id)
  const approvalId = engine.listPendingApprovals()[0]?.id ?? ''
  if (given.answered) engine.decideApproval(approvalId, 'reject', { kind: 'local' })
  store.insertRule({
    id: 'rule',
    createdAt: '2026-01-01T00:00:00.000Z',
    effect: given.rule,
    tools: ['write'],
  })
  engine.resumeTask(id)
  await engine.idle()
  const { toolCalls, approvals } = engine.getTaskDetail(id) ?? {}
  expect([toolCalls?.[0]?.state, approvals?.[0]?.state]).toEqual([given.call, given.approval])
})

it.each([
  ['nested without end', JSON.parse(`${'['.repeat(5_000)}${']'.repeat(5_000)}`)],
  ['of many megabytes', { rows: 'x'.repeat(5_000_000) }],
])("leaves out a server's data %s, and keeps what the tool said", async (_, data) => {
  const { recorded } = await resolve(
    testTool('query', { class: 'input', run: () => answer('Found.', { data }) }),
  )
  expect(recorded).toMatchObject({ state: 'succeeded', resultData: null })
  expect(recorded.resultText).toContain('Found.')
})

it('judges a call anew that turns out to do more, and asks before it goes on', async () => {
  let isSending = false
  const classify = () => ({
    class: isSending ? ('communicate' as const) : ('input' as const),
    summary: 'Press it',
    targets: [],
    consequential: isSending,
    reversible: false,
    needsForeground: false,
  })
  const run = (_: unknown, { approved }: ToolContext) => {
    if (approved) return answer('sent')
    isSending = true
    return answer('', { ok: false, judgeAgain: true })
  }
  const { engine, task } = await resolve(testTool('press', { class: 'input', classify, run }))
  const [approval] = engine.listPendingApprovals()
  expect(approval?.action).toMatchObject({ class: 'communicate', consequential: true })
  engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  expect(engine.getTaskDetail(task)?.toolCalls).toMatchObject([{ state: 'succeeded', attempt: 2 }])
})

it.each(['approve', 'reject'] as const)(
  'asks about what an earlier call causes late, and then judges the next one by itself: %s',
  async decision => {
    const settled: boolean[] = []
    const late = {
      tool: 'press',
      details: [],
      action: {
        class: 'communicate',
        summary: 'Press "Send"',
        targets: [],
        consequential: true,
        reversible: false,
        needsForeground: false,
      },
    } as const
    const press = testTool('press', {
      class: 'input',
      triesFirst: true,
      run: () => (settled.length === 0 ? answer('', { ok: false, late }) : answer('pressed')),
    })
    const provider = Object.assign(new TestTools([press]), {
      id: 'pages',
      settleLate: (_: string, isAgreed: boolean) => void settled.push(isAgreed),
      finish: async () => (settled.length === 1 ? late : undefined),
    })
    // Its last words are no call, either.
    const script = [call('press'), ...Array.from({ length: 5 }, () => ({ text: 'All is done.' }))]
    const { engine, store } = await testEngine({ script, providers: [provider] })
    const { id } = engine.createTask({ intent: 'Send it' })
    for (const times of [1, 2]) {
      await engine.idle()
      const [approval, ...more] = engine.listPendingApprovals()
      expect([approval?.action.summary, more]).toEqual(['Press "Send"', []])
      expect(settled).toHaveLength(times - 1)
      engine.decideApproval(approval?.id ?? '', decision, { kind: 'local' })
    }
    await engine.idle()
    const isAgreed = decision === 'approve'
    expect(settled).toEqual([isAgreed, isAgreed])
    expect(store.getTask(id)).toMatchObject({ state: 'completed' })
    // Were Velmora to end meanwhile, nobody could tell whether that went out.
    expect(store.listToolCalls(id)).toMatchObject([
      { state: 'succeeded', attempt: 2, isOnlyTried: !isAgreed },
    ])
  },
)

it('lets nothing be repeated whose first part was done, though its tool knows only that the rest was not', async () => {
  const unread = [{ label: 'Also', value: 'The refund' }]
  const results = [answer('', { ok: false, sideEffect: 'applied', unread }), failure('The page was closed.')]
  const press = testTool('press', { class: 'communicate', run: () => results.shift() ?? answer('') })
  const { engine } = await testEngine({ tools: [press], script: [call('press'), { text: 'I look.' }] })
  const { id } = engine.createTask({ intent: 'Press it' })
  for (const _ of results.slice()) {
    await engine.idle()
    engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
  }
  await engine.idle()
  const [pressed] = engine.getTaskDetail(id)?.toolCalls ?? []
  expect(pressed).toMatchObject({
    state: 'failed',
    error: expect.stringContaining('agreed to before was done'),
  })
  expect(pressed?.resultText).toContain('Do not repeat the step')
})

it('does nothing that rests on what the model has not read yet', async () => {
  const turn = ['look', 'send', 'look', 'send', 'task_complete'].map(name => ({ name, input: {} }))
  const summary = { outcome: 'done', summary: 'Sent twice.', evidence: [] }
  const { engine } = await testEngine({
    tools: [testTool('look'), testTool('send', { class: 'input', category: 'browser' })],
    script: [{ toolCalls: turn.with(-1, { name: 'task_complete', input: summary }) }, { text: 'Sent once.' }],
  })
  const { id } = engine.createTask({ intent: 'Send it' })
  await engine.idle()
  const states = engine.getTaskDetail(id)?.toolCalls.map(({ state }) => state)
  expect(states).toEqual(['succeeded', 'succeeded', 'succeeded', 'cancelled', 'cancelled'])
})

it.each<[string, string | undefined, ToolCallState[]]>([
  [
    'nothing but looks follow a "no" with words',
    'Only the open ones.',
    ['rejected', 'cancelled', 'cancelled', 'succeeded'],
  ],
  [
    'steps of the same kind follow a plain "no"',
    undefined,
    ['rejected', 'cancelled', 'succeeded', 'succeeded'],
  ],
])('judges what the user turned down for the rest of the answer: %s', async (_, note, expected) => {
  const turn = ['write', 'remove', 'write', 'look'].map((name, place) => ({ name, input: { place } }))
  const { engine } = await testEngine({
    tools: [
      testTool('write', { class: 'write_local' }),
      testTool('remove', { class: 'delete' }),
      testTool('look'),
    ],
    script: [{ toolCalls: turn }, { text: 'I see.' }],
  })
  const { id } = engine.createTask({ intent: 'Make a table of the bills, and delete them' })
  await engine.idle()
  const decide = (decision: 'approve' | 'reject') => {
    for (const approval of engine.listPendingApprovals())
      engine.decideApproval(approval.id, decision, { kind: 'local' }, note ? { note } : {})
    return engine.idle()
  }
  await decide('reject')
  await decide('approve')
  expect(engine.getTaskDetail(id)?.toolCalls.map(({ state }) => state)).toEqual(expected)
})

it('lets a look follow a program, and a program follow a look', async () => {
  const status = testTool('status', { class: 'execute', category: 'terminal', action: { onlyLooks: true } })
  const commit = testTool('commit', { class: 'input', category: 'terminal' })
  const toolCalls = ['status', 'commit', 'status', 'commit'].map(name => ({ name, input: {} }))
  const { engine } = await testEngine({
    tools: [status, commit],
    script: [{ toolCalls }, { text: 'Committed.' }],
  })
  const { id } = engine.createTask({ intent: 'Commit it' })
  await engine.idle()
  const states = engine.getTaskDetail(id)?.toolCalls.map(({ state }) => state)
  expect(states).toEqual(['succeeded', 'succeeded', 'succeeded', 'cancelled'])
})
