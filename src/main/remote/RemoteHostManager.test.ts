import { call, finish, testEngine, testTool } from '@velmora/core/testing'
import type { Question } from '@velmora/platform'
import type { AccountTrust, DeviceApprovalPrompt } from '@velmora/remote-host'
import { Phone, startRelay } from '@velmora/remote-host/testing'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { openSecrets } from '../testing/openSecrets.ts'
import { DeviceKeys } from './DeviceKeys.ts'
import { RemoteChoices } from './RemoteChoices.ts'
import { RemoteHostManager } from './RemoteHostManager.ts'
import { validatePin, validatePushContact, validateRelayUrl } from './remoteInput.ts'

const log = { info() {}, warn() {}, error() {} }
afterEach(() => {
  vi.unstubAllEnvs()
  vi.useRealTimers()
})

/** A computer whose owner answers each question box as `answers` says, in turn. */
async function openManager({ accountRelay = '' } = {}) {
  const { engine, store } = await testEngine({
    tools: [testTool('remove', { class: 'delete' })],
    script: [call('remove'), finish('Gone.')],
  })
  const secrets = await openSecrets()
  const asked: (Question & { answer: (button: number) => void })[] = []
  const copied: string[] = []
  const account: { relay: string; trust?: AccountTrust; missing?: string } = { relay: accountRelay }
  const choices = new RemoteChoices({ store, installed: false, log, accountRelay: () => account.relay })
  const changed = vi.fn()
  const remote = new RemoteHostManager({
    engine,
    store,
    secrets,
    keys: new DeviceKeys({ store, secrets }),
    choices,
    views: { task: ({ id }) => ({ id }), approval: ({ id }) => ({ id }), event: ({ type }) => ({ type }) },
    trust: () => account.trust,
    ask: question => new Promise(answer => asked.push({ ...question, answer })),
    clipboard: { writeText: async text => void copied.push(text) },
    log,
    changed,
    accountMissing: () => account.missing ?? null,
    reached: () => {},
  })
  onTestFinished(() => remote.stop())
  const relay = await startRelay()
  return { remote, engine, store, asked, copied, relay, account, choices, changed }
}

type Opened = Awaited<ReturnType<typeof openManager>>

/** However long a busy computer takes: the setting itself answers sooner. */
async function connect({ remote, relay }: Opened) {
  await remote.setRelayUrl(`${relay.url}/`)
  await expect.poll(() => remote.status()).toMatchObject({ relayUrl: relay.url, online: true })
}

async function pair({ remote, relay, asked, copied }: Opened, id = 'phone.1') {
  const { code } = await remote.pairing.start()
  expect(copied.pop()).toBe(code)
  const phone = new Phone(id, relay)
  phone.pair(code)
  phone.pair(code)
  await expect.poll(() => asked.length).toBe(1)
  const question = asked.pop()
  expect(question).toMatchObject({ message: 'Pair “My phone”?', buttons: ['Approve', 'Reject'], cancel: 1 })
  question?.answer(0)
  const accepted = { kind: 'pair_result', ok: true }
  await expect.poll(() => phone.frames).toMatchObject([accepted])
  // As if the answer had been lost.
  phone.pair(code)
  await expect.poll(() => phone.frames).toMatchObject([accepted, accepted])
  return phone
}

test('without a relay remote control is off; with one a phone is paired, limited and shut out', async () => {
  const opened = await openManager()
  const { remote, changed } = opened
  await remote.start()
  expect(remote.status()).toMatchObject({ relayUrl: null, running: false, problem: null, pairing: null })
  await expect(remote.pairing.start()).rejects.toThrow('Remote control is off. Set a relay first.')

  await connect(opened)
  const phone = await pair(opened)
  await expect.poll(() => remote.status().pairing).toBeNull()
  const { devices } = remote
  expect(devices.list()).toMatchObject([
    {
      id: 'phone.1',
      source: 'pairing',
      permissions: ['view', 'start', 'approve'],
      notificationsAllowed: true,
    },
  ])
  expect(() => devices.setPermissions(phone.id, ['approve_consequential'])).toThrow('Set a PIN first')
  await remote.setPin(' 2580 ')
  expect(devices.setPermissions(phone.id, ['approve_consequential', 'fly'])).toMatchObject([
    { permissions: ['view', 'approve_consequential', 'approve'] },
  ])
  await remote.setPin(null)
  expect(devices.list()).toMatchObject([{ permissions: ['view', 'approve'] }])
  expect(devices.rename(phone.id, '  My \n old   phone ')).toMatchObject([{ name: 'My old phone' }])

  phone.connect()
  await expect.poll(() => phone.messages.length).toBe(1)
  changed.mockClear()
  expect(devices.setExpiry(phone.id, 0)).toMatchObject([{ expired: true }])
  expect(changed).toHaveBeenCalledOnce()
  await expect.poll(() => phone.frames.at(-1)).toMatchObject({ reason: expect.stringContaining('expired') })
  expect(devices.revoke(phone.id)).toMatchObject([{ revoked: true }])
  expect(() => devices.setExpiry(phone.id, 7)).toThrow('pair it again instead')
  // Off, the list can still be put in order.
  expect(await remote.setRelayUrl('')).toMatchObject({ relayUrl: null, running: false })
  expect(devices.remove(phone.id)).toEqual([])
  expect(() => devices.remove(phone.id)).toThrow('That device is no longer paired.')
})

test('turned off stays off although the account has a relay, until the user signs in anew', async () => {
  const { remote, relay, account, choices } = await openManager()
  account.relay = relay.url
  await remote.accountChanged()
  expect(remote.status()).toMatchObject({ relayUrl: relay.url, online: true })
  account.missing = 'The account could not be reached.'
  expect(remote.status()).toMatchObject({ online: false, unreachable: account.missing })
  delete account.missing
  // Something else of the account changed: the devices stay connected.
  await remote.accountChanged()
  expect(relay.heard.filter(({ t }) => t === 'connect')).toHaveLength(1)
  await remote.setRelayUrl(null)
  await remote.accountChanged()
  expect(remote.status()).toMatchObject({ relayUrl: null, running: false })
  choices.allowAccountRelay()
  await remote.accountChanged()
  expect(remote.enabled).toBe(true)
  vi.stubEnv('VELMORA_RELAY_URL', 'wss://elsewhere.example')
  expect(remote.status()).toMatchObject({ relayUrl: 'wss://elsewhere.example', relayFromEnv: true })
  await expect(remote.setRelayUrl(null)).rejects.toThrow('The relay is set by VELMORA_RELAY_URL')
})

test('a renewed certificate goes to the relay, and a connected phone stays connected', async () => {
  const opened = await openManager()
  const { remote, relay, account } = opened
  const body = { v: 1, kid: 'k', accountId: 'acc', deviceId: 'host', kind: 'host', publicKey: '' } as const
  const times = { issuedAt: 0, expiresAt: 0 }
  let cert = { body: { ...body, ...times, name: '', platform: '' }, sig: 'first' }
  account.trust = {
    accountId: () => 'acc',
    hostCert: () => cert,
    caKeys: () => [],
    isRevoked: () => false,
    noteRevocation() {},
    requestApproval() {},
  }
  await connect(opened)
  const phone = await pair(opened)
  phone.connect()
  await expect.poll(() => phone.messages.length).toBe(1)
  cert = { ...cert, sig: 'renewed' }
  await remote.accountChanged()
  const hellos = () => relay.heard.filter(({ t }) => t === 'connect')
  await expect.poll(() => hellos().at(-1)).toMatchObject({ cert })
  await expect.poll(() => remote.status().online).toBe(true)
  expect(await phone.ask({ type: 'subscribe' })).toMatchObject({ ok: true })
  await remote.accountChanged()
  expect(hellos()).toHaveLength(2)
})

test('many restarts at once leave one host, and a relay that isn’t there keeps no setting waiting', async () => {
  const opened = await openManager()
  const { remote, relay } = opened
  await connect(opened)
  await Promise.all([remote.restart(), remote.restart(), remote.accountChanged()])
  expect(remote.enabled).toBe(true)
  await expect.poll(() => relay.hosts()).toBe(1)
  expect(await remote.setRelayUrl('ws://127.0.0.1:9')).toMatchObject({
    running: false,
    problem: null,
    unreachable: 'connect ECONNREFUSED 127.0.0.1:9',
  })
})

test('a relay that refuses this computer is asked again', async () => {
  const { remote, relay } = await openManager()
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  relay.refuse('starting up')
  expect(await remote.setRelayUrl(relay.url)).toMatchObject({
    running: false,
    problem: 'relay refused the connection: starting up',
  })
  relay.refuse('')
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => remote.status()).toMatchObject({ online: true, problem: null })
})

test('an old question about a device never lets in another key, and the first answer counts', async () => {
  const { remote, asked } = await openManager()
  const prompt = (fingerprint: string): DeviceApprovalPrompt => ({
    deviceId: 'tablet',
    name: 'Tablet',
    platform: 'android',
    fingerprint,
    keyChanged: false,
    approve: vi.fn(),
    deny: vi.fn(),
  })
  const [compared, other, again] = [prompt('AAAA'), prompt('BBBB'), prompt('BBBB')]
  remote.questions.askApproval(compared)
  remote.questions.askApproval(other)
  asked[0]?.answer(0)
  await new Promise(setImmediate)
  expect(remote.questions.approvalViews()).toMatchObject([{ fingerprint: 'BBBB' }])
  expect(remote.questions.answerApproval('tablet', false)).toEqual([])
  asked[1]?.answer(0)
  await new Promise(setImmediate)
  expect(other.deny).toHaveBeenCalledOnce()
  for (const { approve } of [compared, other]) expect(approve).not.toHaveBeenCalled()

  // The host began anew while the box was open: the answer goes to the question that counts now.
  remote.questions.askApproval(other)
  remote.questions.askApproval(again)
  expect(asked).toHaveLength(3)
  asked[2]?.answer(0)
  await expect.poll(() => again.approve).toHaveBeenCalledOnce()
  expect(other.approve).not.toHaveBeenCalled()
})

test('a device that the account removed loses its access also while no host runs', async () => {
  const { remote, store } = await openManager()
  const device = { id: 'tablet', permissions: ['view'], revoked: false, pairedAt: '', expiresAt: null }
  store.setSetting('remote.devices', [
    { ...device, source: 'account', push: { subscription: { endpoint: 'x', keys: {} } } },
    { ...device, id: 'paired' },
  ])
  const about = { v: 1, type: 'device_revoked', kid: 'k', accountId: 'acc', kind: 'remote' } as const
  for (const deviceId of ['tablet', 'paired'])
    await remote.applyRevocation({ body: { ...about, deviceId, revokedAt: Date.now() }, sig: '' })
  expect(remote.devices.list()).toMatchObject([
    { id: 'paired', revoked: false },
    { id: 'tablet', revoked: true, notifications: null },
  ])
})

test.each([
  [validatePin, ' 2580 ', '2580'],
  [validatePin, '123', /4 to 12 digits/],
  [validatePin, '1111', /not a repeated/],
  [validatePin, '7890', /not a repeated/],
  [validatePin, '1098', /not a repeated/],
  [validateRelayUrl, 'wss://relay.example/room/', 'wss://relay.example/room'],
  [validateRelayUrl, 'ws://localhost:8080', 'ws://localhost:8080'],
  [validateRelayUrl, 'ws://relay.example', /Plain ws:\/\/ is only allowed/],
  [validateRelayUrl, 'wss://ada:secret@relay.example', /user name or password/],
  [validateRelayUrl, 'relay', /not a valid URL/],
  [validatePushContact, 'ada@example.com', 'mailto:ada@example.com'],
  [validatePushContact, 'mailto:mailto:ada@example.com', 'mailto:ada@example.com'],
  [validatePushContact, 'http://example.com', /must be an email address/],
])('%o of %j gives %s', (validate, text, expected) => {
  if (typeof expected === 'string') expect(validate(text)).toBe(expected)
  else expect(() => validate(text)).toThrow(expected)
})
