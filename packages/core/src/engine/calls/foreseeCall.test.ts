import { type Clock, systemClock } from '@velmora/ground/clock'
import { expect, it, vi } from 'vitest'
import { answer, TestTools, testTool } from '../../testing/testTools.ts'
import type { ToolDescriptor, ToolProvider } from '../../tools/contract.ts'
import { call } from '../testing/openEngine.ts'
import { testEngine } from '../testing/testEngine.ts'

type Foresee = NonNullable<ToolProvider['foresee']>

/** A task whose model wants to send something, with a tool that looks ahead. */
async function sendWith(foresee: Foresee, clock: Clock = systemClock, place = () => 'here') {
  const run = vi.fn(() => answer('ok'))
  const send = testTool('send', { class: 'communicate', run })
  const classify: ToolDescriptor['classify'] = (input, ctx) => {
    const targets = [{ kind: 'text', value: place() }] as const
    return { ...send.descriptor.classify(input, ctx), summary: `Send it ${place()}`, targets }
  }
  const tools = new TestTools([{ ...send, descriptor: { ...send.descriptor, classify } }])
  const sender = Object.assign(tools, { id: 'sender', foresee })
  const { engine } = await testEngine({
    script: [call('send'), { text: 'Stop.' }],
    providers: [sender],
    clock,
  })
  const { id } = engine.createTask({ intent: 'Send it' })
  await engine.idle()
  const decide = async () => {
    engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
    await engine.idle()
  }
  return { engine, run, decide, detail: () => engine.getTaskDetail(id) }
}

it('asks once, with what the tool saw when it looked ahead', async () => {
  const foresee = vi.fn<Foresee>(async () => ({
    possible: true,
    action: { summary: 'Send it to Bob', consequential: false },
    details: [{ label: 'To', value: 'bob@example.com' }],
    picture: { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' },
  }))
  const { engine, run, decide, detail } = await sendWith(foresee)
  const [approval] = engine.listPendingApprovals()
  const action = { summary: 'Send it to Bob', consequential: true }
  expect(approval?.action).toMatchObject(action)
  expect(approval?.details).toEqual([{ label: 'To', value: 'bob@example.com' }])
  expect(approval?.preview).toContain('\nTo: bob@example.com\nWhy Velmora is asking: ')
  expect(engine.foreseenPicture(approval?.toolCallId ?? '')?.dataBase64).toBe('AAAA')
  await decide()
  expect(detail()?.toolCalls[0]).toMatchObject({ state: 'succeeded', action })
  expect(run).toHaveBeenCalledWith(
    {},
    expect.objectContaining({ approved: expect.objectContaining({ id: approval?.id }) }),
  )
  expect(engine.foreseenPicture(approval?.toolCallId ?? '')).toBeUndefined()
  expect(foresee).toHaveBeenCalledOnce()
})

it('never asks for what cannot work', async () => {
  const result = answer('', { ok: false, error: 'There is no recipient.' })
  const { engine, detail } = await sendWith(async () => ({ possible: false, result }))
  expect(engine.listPendingApprovals()).toEqual([])
  expect(detail()?.approvals).toEqual([])
  expect(detail()?.toolCalls[0]).toMatchObject({ state: 'failed', error: 'There is no recipient.' })
})

it('tells a step whose page has gone in the words that the user agreed to', async () => {
  let place = 'to Bob'
  const result = answer('', { ok: false, error: 'The page was closed.' })
  const foresee: Foresee = async () => (place === 'to Bob' ? { possible: true } : { possible: false, result })
  const { decide, detail } = await sendWith(foresee, systemClock, () => place)
  place = 'on a blank tab'
  await decide()
  const action = { summary: 'Send it to Bob' }
  expect(detail()?.toolCalls[0]).toMatchObject({ state: 'failed', error: 'The page was closed.', action })
})

it('asks all the same when the tool cannot look ahead', async () => {
  const { engine, decide, detail } = await sendWith(() => Promise.reject(new Error('The page is gone.')))
  expect(engine.listPendingApprovals()).toHaveLength(1)
  await decide()
  expect(detail()?.toolCalls[0]?.state).toBe('succeeded')
})

it('asks anew with nothing of what the tool saw before an earlier request expired', async () => {
  let now = Date.now()
  const foresee = vi.fn<Foresee>(async () => ({ possible: true }))
  foresee.mockResolvedValueOnce({ possible: true, action: { summary: 'Send it to Bob' } })
  const { engine, detail } = await sendWith(foresee, { now: () => new Date(now) })
  const summary = () => engine.listPendingApprovals()[0]?.action.summary
  expect(summary()).toBe('Send it to Bob')
  now += engine.options.approvalTtlMs
  engine.housekeeping()
  engine.resumeTask(detail()?.task.id ?? '')
  await engine.idle()
  expect(summary()).not.toBe('Send it to Bob')
})
