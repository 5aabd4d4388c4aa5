import { generateKeyPairSync } from 'node:crypto'
import { type Approval, REQUEST_LIMIT, type Task } from '@velmora/core/types'
import { generateSigningKeyPair, publicKeyRaw, signValue } from '@velmora/protocol'
import { expect, test } from 'vitest'
import { openHost, pairedPhone } from '../testing/openHost.ts'
import { Phone, rawOf } from '../testing/Phone.ts'
import type { AccountTrust, DeviceApprovalPrompt } from './RemoteApi.ts'

test('a paired phone starts a task, follows it and approves with the PIN what has consequences', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host)
  expect(await ask({ type: 'subscribe' })).toMatchObject({
    ok: true,
    data: { status: { hostName: 'Desk', presence: 'online' }, tasks: [], push: { available: false } },
  })
  const created = await ask({ type: 'create_task', intent: 'Delete it', autonomy: 'guided' })
  expect(created).toMatchObject({ ok: true, data: { task: { state: expect.any(String) } } })
  expect(await ask({ type: 'create_task', intent: 'x'.repeat(REQUEST_LIMIT + 1) })).toMatchObject({
    error: `The request is too long (at most ${REQUEST_LIMIT} characters).`,
  })
  expect(await ask({ type: 'create_task', intent: 'x', autonomy: 'trusted' })).toMatchObject({
    code: 'rejected',
  })
  await expect.poll(() => host.engine.listPendingApprovals().length).toBe(1)
  const approvalId = host.engine.listPendingApprovals()[0]?.id
  expect(phone.messages).toContainEqual({ topic: 'approval', data: { type: 'approval.updated' } })

  const approve = { type: 'approve', approvalId }
  expect(await ask(approve)).toMatchObject({ ok: false, code: 'step_up_required' })
  expect(await ask({ ...approve, stepUp: { kind: 'pin', value: '1111' } })).toMatchObject({ ok: false })
  expect(await ask({ ...approve, stepUp: { kind: 'pin', value: '4711' } })).toMatchObject({ ok: true })
  await expect.poll(() => host.engine.listTasks()[0]?.state).toBe('completed')
})

test('what a device wanted isn’t done when it loses its access while its PIN is checked', async () => {
  const host = await openHost(
    {},
    {
      async verify() {
        host.service.admin.revokeDevice('phone.1')
        return true
      },
      lockedUntil: () => 0,
    },
  )
  const { ask } = await pairedPhone(host)
  await ask({ type: 'create_task', intent: 'Delete it' })
  await expect.poll(() => host.engine.listPendingApprovals().length).toBe(1)
  const approvalId = host.engine.listPendingApprovals()[0]?.id
  expect(await ask({ type: 'approve', approvalId })).toMatchObject({ ok: false, code: 'revoked' })
  expect(host.engine.listPendingApprovals()).toHaveLength(1)
})

test('after too many wrong PINs a phone hears how long it has to wait, and other refusals stay what they are', async () => {
  const host = await openHost({}, { verify: async () => false, lockedUntil: () => Date.now() + 90_000 })
  const { ask } = await pairedPhone(host)
  await ask({ type: 'create_task', intent: 'Delete it' })
  await expect.poll(() => host.engine.listPendingApprovals().length).toBe(1)
  const approvalId = host.engine.listPendingApprovals()[0]?.id
  expect(await ask({ type: 'approve', approvalId })).toMatchObject({
    code: 'step_up_locked',
    error: expect.stringContaining('paused for 2 min'),
  })
  expect(await ask({ type: 'approve', approvalId: 'none' })).toMatchObject({
    code: 'rejected',
    error: 'Approval not found.',
  })
})

test('a command counts once, from its own device, and only within its rights', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host, ['view'])
  expect(await ask({ type: 'create_task', intent: 'x' })).toEqual({
    ok: false,
    error: 'this device lacks the "start" permission',
    code: 'forbidden',
  })
  for (const command of [{ type: 'constructor' }, {}])
    expect(await ask(command)).toEqual({ ok: false, error: 'unknown command' })
  const stranger = generateKeyPairSync('ed25519')
  expect(await ask({ type: 'stop_all' }, { key: stranger.privateKey })).toMatchObject({
    code: 'bad_signature',
  })
  expect(host.engine.isAutomationEnabled()).toBe(true)
  expect(await ask({ type: 'stop_all' }, { nonce: 'used-once' })).toEqual({ ok: true })
  expect(host.engine.isAutomationEnabled()).toBe(false)
  phone.messages.length = 0
  expect(await ask({ type: 'stop_all' }, { nonce: 'used-once' })).toMatchObject({ code: 'replay' })

  const next = generateKeyPairSync('ed25519')
  const publicKey = rawOf(next.publicKey)
  const rotate = { type: 'rotate_key', publicKey, proof: phone.proveKey(next.privateKey, publicKey) }
  expect(await ask({ ...rotate, proof: 'x' })).toMatchObject({ code: 'bad_signature' })
  expect(await ask(rotate)).toEqual({ ok: true })
  expect(await ask({ type: 'subscribe' })).toMatchObject({ code: 'bad_signature' })
  phone.keys = next
  expect(await ask({ type: 'subscribe' })).toMatchObject({ ok: true })

  host.service.admin.revokeDevice(phone.id)
  await expect
    .poll(() => phone.frames.at(-1))
    .toEqual({
      kind: 'revoked',
      reason: 'access was revoked on the host',
    })
  phone.connect()
  await expect
    .poll(() => phone.frames.at(-1))
    .toMatchObject({
      reason: 'this device is not paired (or has been removed)',
    })
})

test('a device hears last what happened last, however long the news before was', async () => {
  let number = 0
  const views = {
    task: ({ id }: Task) => ({ id }),
    approval: ({ id }: Approval) => ({ id }),
    event: () => ({ number: number++, text: 'x'.repeat(number === 1 ? 2_000_000 : 1) }),
  }
  const host = await openHost({ views })
  const { phone, ask } = await pairedPhone(host)
  await ask({ type: 'subscribe' })
  phone.messages.length = 0
  for (const intent of ['One', 'Two', 'Three']) host.engine.createTask({ intent, start: false })
  await expect.poll(() => phone.messages.length).toBe(number)
  expect(phone.messages.map(({ data }) => data)).toMatchObject(
    Array.from({ length: number }, (_, index) => ({ number: index })),
  )
})

test('no later news overtakes an answer', async () => {
  const host = await openHost({
    presence() {
      queueMicrotask(() => host.engine.createTask({ intent: 'Later', start: false }))
      return 'online'
    },
  })
  const { phone, ask } = await pairedPhone(host)
  phone.messages.length = 0
  expect(await ask({ type: 'subscribe' })).toMatchObject({ ok: true })
  await expect.poll(() => phone.messages.length).toBeGreaterThan(1)
  expect(phone.messages[0]).toMatchObject({ topic: 'ack' })
})

test('what a device sends at once is done in its order: the last word counts', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host)
  for (let round = 0; round < 30; round++) {
    const isOn = round % 2 === 0
    phone.command({ type: 'set_automation', enabled: !isOn, why: 'x'.repeat(100_000) })
    await ask({ type: 'set_automation', enabled: isOn })
    await ask({ type: 'push_unsubscribe' })
    expect(host.engine.isAutomationEnabled()).toBe(isOn)
  }
})

test('what a device had sent isn’t done any more once remote control is off', async () => {
  const host = await openHost()
  const { phone } = await pairedPhone(host)
  const tasks = () => host.engine.listTasks({ limit: 200 }).length
  host.engine.subscribe(() => host.service.stop())
  for (let index = 0; index < 100; index++) phone.command({ type: 'create_task', intent: 'x', start: false })
  await expect.poll(() => host.relay.hosts()).toBe(0)
  expect(tasks()).toBe(1)
})

test('of two hellos that come at once, the later opens the channel', async () => {
  const { phone } = await pairedPhone(await openHost())
  for (let round = 0; round < 30; round++) {
    phone.messages.length = 0
    phone.connect()
    phone.connect()
    await expect.poll(() => phone.messages, { interval: 5 }).toHaveLength(1)
  }
  expect(phone.frames.filter(({ kind }) => kind === 'error')).toEqual([])
})

test('a device of the account is let in once by the owner, and out at once by the account', async () => {
  const ca = await generateSigningKeyPair()
  const asked: DeviceApprovalPrompt[] = []
  const account: AccountTrust = {
    accountId: () => 'acc',
    hostCert: () => undefined,
    caKeys: () => keys,
    isRevoked: () => false,
    noteRevocation: () => {},
    requestApproval: prompt => void asked.push(prompt),
  }
  const keys = [{ kid: 'k', publicKey: await publicKeyRaw(ca.publicKey) }]
  const { relay, service, registry } = await openHost({ account })
  const phone = new Phone('tablet', relay)
  const now = Date.now()
  const about = { v: 1, kid: 'k', accountId: 'acc', deviceId: phone.id, kind: 'remote' }
  const body = {
    ...about,
    publicKey: phone.publicKey,
    issuedAt: now,
    expiresAt: now + 3_600_000,
    name: 'Tablet',
    platform: 'android\n\nKey fingerprint: FAKE',
  }
  const cert = { body, sig: await signValue(ca.privateKey, 'device-cert', body) }
  phone.connect('host-desk', { ...cert, body: { ...body, name: 'Other' } })
  await expect.poll(() => phone.frames.at(-1)).toMatchObject({ message: 'certificate signature invalid' })
  // It was paired by a code before.
  const access = { permissions: [], pairedAt: '', lastSeenAt: null, expiresAt: null, revoked: false }
  registry.add({ id: phone.id, name: 'Tablet', platform: '', publicKey: phone.publicKey, ...access })
  phone.connect('host-desk', cert)
  phone.connect('host-desk', cert)
  await expect.poll(() => phone.frames.filter(({ kind }) => kind === 'approval_required').length).toBe(2)
  const platform = 'android\\u000A\\u000AKey fingerprint: FAKE'
  expect(asked).toMatchObject([{ name: 'Tablet', platform, keyChanged: false }])
  asked[0]?.approve(['view'])
  await expect.poll(() => phone.frames.at(-1)).toEqual({ kind: 'approved', hostId: 'host-desk' })
  registry.update(phone.id, { accountId: 'earlier' })
  phone.connect('host-desk', cert)
  await expect.poll(() => phone.messages.length).toBe(1)
  expect(registry.get(phone.id)?.accountId).toBe('acc')

  const removal = async (revokedAt: number) => {
    const body = { ...about, type: 'device_revoked', revokedAt }
    return { body, sig: await signValue(ca.privateKey, 'device-revocation', body) }
  }
  // It has come back to the account since.
  expect(await service.applyRevocation(await removal(now - 1))).toBe(true)
  expect(registry.get(phone.id)?.revoked).toBe(false)
  const revocation = await removal(now)
  expect(await service.applyRevocation({ ...revocation, body: { ...revocation.body, deviceId: 'x' } })).toBe(
    false,
  )
  relay.tellHost({ t: 'revocation', revocation })
  await expect.poll(() => registry.get(phone.id)?.revoked).toBe(true)
  await expect.poll(() => phone.frames.at(-1)).toMatchObject({ kind: 'revoked' })
})
