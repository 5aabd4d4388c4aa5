import { expect, onTestFinished, test, vi } from 'vitest'
import { loadOrCreateHostIdentity } from '../HostIdentity.ts'
import { startRelay } from '../testing/relay.ts'
import { reconnectDelay, WebSocketRelayTransport } from './WebSocketRelayTransport.ts'

async function transportTo(url: string) {
  const identity = await loadOrCreateHostIdentity({
    hostId: () => 'host',
    hostName: () => 'Desk',
    loadHostKey: async () => undefined,
    saveHostKey: async () => {},
  })
  const transport = new WebSocketRelayTransport({ url, identity })
  onTestFinished(() => transport.close())
  return transport
}
const push = { endpoint: 'e', body: new Uint8Array(3), ttlSeconds: 60, urgency: 'high' } as const

test('comes back after a loss, and keeps the key of the relay meanwhile', async () => {
  const relay = await startRelay()
  const transport = await transportTo(relay.url)
  const states: unknown[] = []
  transport.onStatus(state => void states.push([state, transport.relayPushKey]))
  transport.sendControl({ t: 'room_policy', legacyDevices: [], pairingUntil: null })
  expect(await transport.pushRequest(push)).toMatchObject({ error: 'not connected to the relay' })
  await transport.connect()
  expect(await transport.pushRequest(push)).toEqual({ ok: true, status: 201, gone: false })
  expect(await transport.pushRequest({ ...push, endpoint: 'dead' })).toMatchObject({ ok: false, gone: true })
  expect(relay.heard.filter(({ t }) => t === 'room_policy')).toEqual([])

  relay.drop()
  await expect.poll(() => states).toEqual([true, false, true].map(state => [state, 'relay-key']))
  expect([1, 2, 3, 4, 5, 6, 60].map(reconnectDelay)).toEqual([1000, 2000, 4000, 8000, 16000, 30000, 30000])
})

test('a refusal is told, and closing ends the waiting', async () => {
  const relay = await startRelay()
  relay.refuse('the host is banned')
  const transport = await transportTo(relay.url)
  await expect(transport.connect()).rejects.toThrow('relay refused the connection: the host is banned')
  transport.close()

  const waiting = await transportTo('ws://127.0.0.1:9')
  const connected = expect(waiting.connect()).rejects.toThrow('connection closed before registering')
  waiting.close()
  await connected

  const lost = await transportTo('relay.example')
  await expect(lost.connect()).rejects.toThrow('Invalid URL')
  lost.close()
})

/** A connection whose pulse beats as the test lets time pass. */
async function connectedByPulse() {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => {
    vi.useRealTimers()
  })
  const relay = await startRelay()
  const transport = await transportTo(relay.url)
  await transport.connect()
  return { relay, transport }
}

test('a connection that fell silent is given up', async () => {
  const { relay, transport } = await connectedByPulse()
  vi.advanceTimersByTime(30_000)
  // Answered after the beat.
  await transport.pushRequest(push)
  relay.freeze()
  vi.advanceTimersByTime(30_000)
  expect(transport.connected).toBe(true)
  vi.advanceTimersByTime(30_000)
  expect(transport.connected).toBe(false)
})

test('a slow line that still carries a long list is not taken for dead', async () => {
  const { relay, transport } = await connectedByPulse()
  relay.freeze()
  const address = { role: 'host', id: 'x' } as const
  transport.send({
    v: 1,
    to: address,
    from: address,
    frame: { kind: 'error', code: 'x', message: 'x'.repeat(416_000) },
  })
  for (let minute = 0; minute < 2; minute++) vi.advanceTimersByTime(60_000)
  expect(transport.connected).toBe(true)
  for (let minute = 0; minute < 2; minute++) vi.advanceTimersByTime(60_000)
  expect(transport.connected).toBe(false)
})

test('a relay that once takes nobody in, and leaves it at that, is asked again', async () => {
  const { relay, transport } = await connectedByPulse()
  relay.refuse('starting up')
  relay.drop()
  const greetings = () => relay.heard.filter(({ t }) => t === 'connect').length
  await expect.poll(greetings).toBe(2)
  relay.refuse('')
  vi.advanceTimersByTime(30_000)
  await expect.poll(() => transport.connected).toBe(true)
})
