import type { Json } from '@velmora/ground'
import type { AiNews } from '@velmora/models'
import { generateNodeAgreementKey, generateSigningKeyPair, publicKeyRaw } from '@velmora/protocol'
import { expect, onTestFinished, test } from 'vitest'
import { type NodeAccount, NodeService } from './NodeService.ts'
import { createGateway } from './testing/gateway.ts'
import type { NodeStatus } from './types.ts'

const SIGNED_OUT: NodeAccount = { ok: false, reason: 'Sign in.' }

/** A computer without a model, whose user isn't signed in yet. */
async function openService() {
  const signing = await generateSigningKeyPair()
  const raw = await publicKeyRaw(signing.publicKey)
  const agreement = await generateNodeAgreementKey()
  const gateway = createGateway(() => raw)
  const settings = new Map<string, Json>()
  const pushed: NodeStatus[] = []
  const world = { account: SIGNED_OUT, serving: false }
  let tell: (news: AiNews) => void = () => {}
  const service = new NodeService({
    apiOrigin: 'https://account.example',
    headers: {},
    appVersion: '1.0',
    settings: {
      getSetting: name => settings.get(name) ?? null,
      setSetting: (name, value) => void settings.set(name, value),
    },
    log: { info() {}, warn() {}, error() {} },
    ai: {
      subscribe(listener) {
        tell = listener
        return () => {}
      },
      serving: () => world.serving,
      helloInfo: () => ({
        app: { version: '1' },
        runtime: null,
        hardware: { os: 'linux', arch: 'x64', cpu: '', cores: 1, ramBytes: 0, gpus: [] },
        models: [{ id: 'tiny', variant: 'q4', loaded: true, contextLength: 1 }],
        state: 'ready',
      }),
      engineFor: () => ({
        async *chat() {
          yield { type: 'done', finish: 'stop', usage: null }
        },
      }),
    },
    account: () => world.account,
    signingKey: async () => signing.privateKey,
    agreementKey: async () => agreement,
    changed: status => pushed.push(status),
    async fetch(url, { body, headers, signal }) {
      signal?.throwIfAborted()
      const { authorization = '' } = headers as Record<string, string>
      const stopped = new Promise<never>((_, reject) =>
        signal?.addEventListener('abort', () => reject(signal.reason)),
      )
      const answer = gateway.answer(new URL(url).pathname, String(body), authorization)
      const { status, content } = await Promise.race([answer, stopped])
      return Response.json(content, { status })
    },
  })
  onTestFinished(() => service.stop())
  return { service, gateway, pushed, world, modelsChanged: () => tell({ type: 'servers' }) }
}

test('it serves only while the user, the account and a model all allow it', async () => {
  const { service, gateway, pushed, world, modelsChanged } = await openService()
  expect(service.status()).toMatchObject({ state: 'off', enabled: false, served: 0 })
  expect(await service.setEnabled(true)).toMatchObject({
    state: 'waiting',
    reason: 'Not serving yet: Sign in. Load a model on this computer.',
  })
  world.account = { ok: true, deviceId: 'dev_1', accountId: 'acc' }
  world.serving = true
  modelsChanged()
  await expect.poll(() => gateway.polls).toBe(1)
  expect(service.status()).toMatchObject({ state: 'connecting', reason: 'Connecting to account.example…' })

  const question = gateway.ask([{ role: 'user', content: 'Hello' }])
  await expect.poll(() => question.final).toMatchObject({ status: 'completed' })
  await expect.poll(() => service.status()).toMatchObject({ state: 'connected', served: 1, activeJob: null })
  expect(pushed).toContainEqual(
    expect.objectContaining({ activeJob: expect.objectContaining({ model: 'tiny' }) }),
  )
  for (const [index, status] of pushed.entries()) expect(status).not.toEqual(pushed[index + 1])

  // Signed in anew, it is another device.
  world.account = { ok: true, deviceId: 'dev_2', accountId: 'acc' }
  await service.evaluate()
  await expect
    .poll(() => gateway.hellos.at(-1))
    .toMatchObject({
      agreementKey: { body: { deviceId: 'dev_2' } },
    })
  await expect
    .poll(() => {
      // The first may still go to the poll of the device before.
      gateway.cancel('nobody')
      return service.status().state
    })
    .toBe('connected')
  expect(await service.setEnabled(false)).toMatchObject({ state: 'off' })
  expect(gateway.hellos.at(-1)).toMatchObject({ acceptsRemote: false })
})

test('removed from the account it stops until the user turns it on again', async () => {
  const { service, gateway, world } = await openService()
  world.account = { ok: true, deviceId: 'dev_1', accountId: 'acc' }
  world.serving = true
  gateway.refusal = { status: 410, code: 'gone', message: 'Removed.' }
  await service.setEnabled(true)
  await expect
    .poll(() => service.status())
    .toMatchObject({
      state: 'error',
      reason: expect.stringContaining('removed from your account'),
    })
  await service.evaluate()
  gateway.refusal = undefined
  expect(gateway.hellos).toEqual([])
  expect(await service.setEnabled(false)).toMatchObject({ state: 'off' })
  await service.setEnabled(true)
  await expect.poll(() => gateway.hellos.length).toBe(1)
})
