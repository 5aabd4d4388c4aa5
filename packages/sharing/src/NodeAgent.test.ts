import type { ChatChunk } from '@velmora/models'
import { generateNodeAgreementKey, generateSigningKeyPair, publicKeyRaw } from '@velmora/protocol'
import { expect, onTestFinished, test } from 'vitest'
import { NodeAgent, type NodeAgentOptions } from './NodeAgent.ts'
import type { Engine, JobOutcome } from './NodeJob.ts'
import { createGateway } from './testing/gateway.ts'

const HELLO = [{ role: 'user', content: 'Hello' }]
const END: ChatChunk = { type: 'done', finish: 'stop', usage: { promptTokens: 3, completionTokens: 2 } }

/** A model that says these words. */
const saying = (...words: readonly string[]): Engine => ({
  async *chat() {
    yield { type: 'delta', reasoning: 'Hm.', content: '' }
    for (const content of words) yield { type: 'delta', content }
    yield END
  },
})

/** A model that goes on until it is stopped. */
const endless: Engine = {
  async *chat(_request, signal) {
    yield { type: 'delta', content: 'One' }
    await new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
    yield END
  },
}

async function openAgent(engine: Engine | undefined, options: Partial<NodeAgentOptions> = {}) {
  const signing = await generateSigningKeyPair()
  const raw = await publicKeyRaw(signing.publicKey)
  const gateway = createGateway(id => (id === 'dev_1' ? raw : undefined))
  const outcomes: JobOutcome[] = []
  const agent = new NodeAgent({
    apiOrigin: 'https://account.example/',
    deviceId: 'dev_1',
    signingKey: signing.privateKey,
    agreementKey: await generateNodeAgreementKey(),
    acceptsRemote: true,
    batchMs: 10,
    backoffBaseMs: 20,
    hello: () => ({
      app: { version: '1' },
      runtime: null,
      hardware: { os: 'linux', arch: 'x64', cpu: '', cores: 1, ramBytes: 0, gpus: [] },
      models: [],
      state: 'ready',
    }),
    engineFor: model => (model === 'tiny' ? engine : undefined),
    async fetch(url, { body, headers, signal }) {
      signal?.throwIfAborted()
      const { pathname } = new URL(url)
      const { authorization = '' } = headers as Record<string, string>
      const late = new Promise<never>((_, reject) =>
        signal?.addEventListener('abort', () => reject(signal.reason)),
      )
      const { status, content } = await Promise.race([
        gateway.answer(pathname, String(body), authorization),
        late,
      ])
      return Response.json(content, { status })
    },
    ...options,
  })
  agent.onJob(outcome => outcomes.push(outcome))
  onTestFinished(() => agent.stop())
  agent.start()
  await expect.poll(() => gateway.polls).toBe(1)
  return { agent, gateway, outcomes }
}

test('another device’s question is answered, and only that device can read either', async () => {
  const { gateway, outcomes } = await openAgent(saying('Good ', 'day.'))
  expect(gateway.hellos[0]).toMatchObject({ protocol: 1, acceptsRemote: true, maxConcurrent: 1 })
  const question = gateway.ask(HELLO, { id: 'job/1', deadlineAt: Number.MAX_SAFE_INTEGER })
  const usage = { promptTokens: 3, completionTokens: 2 }
  await expect.poll(() => question.final).toEqual({ status: 'completed', usage })
  expect(question.events).toEqual([
    { t: 'delta', reasoning: 'Hm.' },
    { t: 'delta', content: 'Good day.' },
    { t: 'end', finish: 'stop', ms: expect.any(Number), usage },
  ])
  expect(outcomes).toMatchObject([{ id: 'job/1', status: 'completed', usage }])

  // The same keys would seal another text.
  gateway.deliver(gateway.lastJob)
  const next = gateway.ask(HELLO)
  await expect.poll(() => next.final).toBeTruthy()
  expect(outcomes).toHaveLength(2)
})

test('a model that has loaded is announced while the first poll is still open', async () => {
  const { agent, gateway } = await openAgent(endless)
  agent.helloChanged()
  await expect.poll(() => gateway.hellos.length).toBe(2)
})

test('each refusal has its reason, and a requester without a usable key hears nothing', async () => {
  const { agent, gateway, outcomes } = await openAgent(saying('x'))
  const refused = async (ask: () => ReturnType<typeof gateway.ask>) => {
    const question = ask()
    await expect.poll(() => question.final).toMatchObject({ status: 'failed' })
    return question.events[0]?.code ?? question.final?.errorCode
  }
  expect(await refused(() => gateway.ask(HELLO, { model: 'huge' }))).toBe('model_not_ready')
  expect(await refused(() => gateway.ask(HELLO, { deadlineAt: 1 }))).toBe('timeout')
  expect(await refused(() => gateway.ask([]))).toBe('invalid_request')
  expect(await refused(() => gateway.ask(HELLO, { publicKey: 'x' }))).toBe('bad_job')
  expect(outcomes.map(({ code }) => code)).toEqual([
    'model_not_ready',
    'timeout',
    'invalid_request',
    'bad_job',
  ])
  agent.setAcceptsRemote(false)
  await expect.poll(() => gateway.hellos.at(-1)).toMatchObject({ acceptsRemote: false })
  expect(await refused(() => gateway.ask([]))).toBe('remote_off')
})

test('one question at a time; the requester, the deadline and the user can each end it', async () => {
  const { agent, gateway, outcomes } = await openAgent(endless)
  const first = gateway.ask(HELLO)
  await expect.poll(() => first.events.length).toBe(1)
  const second = gateway.ask(HELLO)
  await expect.poll(() => second.events).toMatchObject([{ t: 'error', code: 'busy' }])
  gateway.cancel(first.id)
  await expect.poll(() => first.final).toEqual({ status: 'cancelled' })
  expect(first.events.at(-1)).toMatchObject({ t: 'end', finish: 'cancelled' })

  const late = gateway.ask(HELLO, { deadlineAt: Date.now() + 150 })
  await expect.poll(() => late.final).toEqual({ status: 'failed', errorCode: 'timeout' })
  const last = gateway.ask(HELLO)
  await expect.poll(() => agent.state.activeJobs).toEqual([last.id])
  await agent.stop()
  expect(last.final).toEqual({ status: 'cancelled' })
  expect(agent.state.state).toBe('stopped')
  expect(outcomes.map(({ status }) => status)).toEqual(['failed', 'cancelled', 'failed', 'cancelled'])
})

test('what the gateway can’t take at the moment comes in order later, 64 pieces at a time', async () => {
  const pieces = Array.from(
    { length: 129 },
    (_, index): ChatChunk =>
      index % 2 ? { type: 'delta', reasoning: `${index}` } : { type: 'delta', content: `${index}` },
  )
  const { gateway } = await openAgent(
    {
      async *chat() {
        yield* pieces
        yield END
      },
    },
    { batchMs: 60_000 },
  )
  const question = gateway.ask(HELLO)
  gateway.refusal = { status: 503, code: 'busy', message: 'Later.' }
  await new Promise(resolve => setTimeout(resolve, 100))
  gateway.refusal = undefined
  await expect.poll(() => question.final, { timeout: 20_000 }).toMatchObject({ status: 'completed' })
  expect(gateway.batches).toEqual([64, 64, 2])
  expect(question.events.slice(0, 129).map(({ content, reasoning }) => Number(content ?? reasoning))).toEqual(
    pieces.map((_, index) => index),
  )
})

test('a gateway that fails is asked again; one that removed this computer, or finds it too old, is not', async () => {
  const { agent, gateway } = await openAgent(saying('x'))
  gateway.refusal = { status: 403, code: 'email_unverified', message: 'Confirm your address.' }
  gateway.cancel('nobody')
  await expect
    .poll(() => agent.state)
    .toMatchObject({
      state: 'unauthorized',
      code: 'email_unverified',
      detail: 'Confirm your address. (retrying in 0 s)',
    })
  gateway.refusal = undefined
  gateway.cancel('nobody')
  await expect.poll(() => agent.state.state).toBe('online')
  gateway.refusal = { status: 426, code: 'old', message: 'Too old.' }
  gateway.cancel('nobody')
  await expect
    .poll(() => agent.state)
    .toMatchObject({
      state: 'protocol_unsupported',
      detail: 'Too old. Update Velmora on this computer.',
    })
  await agent.stop()
  expect(agent.state.state).toBe('protocol_unsupported')
})
