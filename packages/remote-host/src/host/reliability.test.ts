import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { openHost, pairedPhone } from '../testing/openHost.ts'

afterEach(() => vi.useRealTimers())

/** What a hostile relay or device could put into any field. */
const NASTY = [
  undefined,
  null,
  -1,
  2 ** 60,
  1e308,
  '',
  '=',
  'x'.repeat(50_000),
  '__proto__',
  [],
  [[]],
  {},
  true,
]
const KINDS = ['pair_request', 'device_hello', 'device_confirm', 'msg', 'constructor', 7]
const FIELDS = [
  'request',
  'hostId',
  'deviceId',
  'ephemeral',
  'nonce',
  'issuedAt',
  'sig',
  'cert',
  'dir',
  'counter',
  'ct',
]

test('a thousand frames that nobody signed do nothing, and the phone goes on', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host)
  const to = { role: 'host', id: 'host-desk' }
  for (let index = 0; index < 1000; index++) {
    const pick = <T>(list: readonly T[], step: number) => list[(index * step) % list.length]
    const fields = FIELDS.map((name, at) => [name, pick(NASTY, at + 1)])
    const frame = { ...Object.fromEntries(fields), kind: pick(KINDS, 1) }
    const from = { role: 'device', id: pick([phone.id, 'stranger', {}], 1) }
    host.relay.tellHost(index % 50 === 0 ? { to, from: pick(NASTY, 3), frame } : { v: 1, to, from, frame })
  }
  expect(await ask({ type: 'stop_all' }, { nonce: 'used-once' })).toEqual({ ok: true })
  host.engine.setAutomationEnabled(true, 'test')
  for (const command of [{ type: 'stop_all' }, { type: 'create_task', intent: 'x' }])
    phone.command(command, { nonce: 'used-once' })
  expect(await ask({ type: 'create_task', intent: { toString: 'x' }, autonomy: 'root' })).toMatchObject({
    ok: false,
  })
  expect(host.engine.isAutomationEnabled()).toBe(true)
  expect(host.engine.listTasks()).toEqual([])
  expect(host.registry.list()).toHaveLength(1)
})

test('the connection is cut a hundred times: what the phone repeats is done, and done once', async () => {
  const host = await openHost()
  const { phone } = await pairedPhone(host)
  // The waits between attempts pass at once.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (let round = 0; round < 100; round++) {
    const nonce = `round-number-${round}`
    const send = () => phone.command({ type: 'create_task', intent: nonce, start: false }, { nonce })
    send()
    // Sometimes the command has arrived by then, sometimes its answer.
    await wait(round % 7)
    host.relay.drop()
    while (!phone.answerTo(nonce)) {
      vi.advanceTimersByTime(1500)
      await wait(10)
      send()
    }
  }
  const intents = host.engine.listTasks({ limit: 200 }).map(({ intent }) => intent)
  expect(new Set(intents).size).toBe(100)
  expect(intents).toHaveLength(100)
})

test('an order whose answer was lost is answered as the first time, and done once', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host)
  const connect = async () => {
    phone.messages.length = 0
    phone.connect()
    await expect.poll(() => phone.messages).toMatchObject([{ topic: 'status' }])
  }
  const nonce = 'water-the-plants'
  await ask({ type: 'stop_all' })
  const first = await ask({ type: 'create_task', intent: 'Water the plants', start: false }, { nonce })
  expect(first).toMatchObject({ ok: true, data: { task: {} } })
  for (const again of [async () => {}, connect, () => host.restart().then(connect)]) {
    await again()
    phone.messages.length = 0
    phone.repeat(nonce)
    await expect.poll(() => phone.answerTo(nonce)).toEqual(first)
  }
  expect(host.engine.listTasks()).toHaveLength(1)
  // The repeated order had another session's number.
  for (let count = 0; count < 3; count++) expect(await ask({ type: 'subscribe' })).toMatchObject({ ok: true })
  host.registry.setPermissions(phone.id, ['view'])
  phone.messages.length = 0
  phone.repeat(nonce)
  await expect.poll(() => phone.answerTo(nonce)).toMatchObject({ ok: false, code: 'forbidden' })
})

test('a clock that is years ahead for a while ends no device’s access', async () => {
  let ahead = 0
  const host = await openHost({ now: () => Date.now() + ahead })
  const { phone } = await pairedPhone(host)
  const expiresAt = new Date(Date.now() + 3_600_000).toISOString()
  host.registry.update(phone.id, { expiresAt })
  const hello = async () => {
    phone.frames.length = 0
    phone.messages.length = 0
    phone.connect()
    await expect.poll(() => phone.frames.length + phone.messages.length).toBeGreaterThan(0)
    return phone.frames[0]?.code ?? phone.messages[0]?.topic
  }
  ahead = 9 * 365 * 24 * 3_600_000
  expect(await hello()).toBe('handshake')
  ahead = 0
  expect(await hello()).toBe('status')
})

test('a phone that follows the tasks hears when it has to ask anew, since the relay was away', async () => {
  const host = await openHost()
  const { phone, ask } = await pairedPhone(host)
  await ask({ type: 'subscribe' })
  phone.messages.length = 0
  host.relay.drop()
  host.engine.createTask({ intent: 'Missed', start: false })
  await expect.poll(() => phone.messages).toMatchObject([{ topic: 'status', data: { ready: true } }])
  expect(await ask({ type: 'subscribe' })).toMatchObject({ data: { tasks: [{}] } })
})
