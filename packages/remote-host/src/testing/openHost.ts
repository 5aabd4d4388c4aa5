import { call, finish, testEngine, testTool } from '@velmora/core/testing'
import type { DevicePermission } from '@velmora/protocol'
import { expect, onTestFinished } from 'vitest'
import { StoreDeviceRegistry } from '../DeviceRegistry.ts'
import { loadOrCreateHostIdentity } from '../HostIdentity.ts'
import type { PairingPrompt, RemoteServiceOptions } from '../host/RemoteApi.ts'
import { RemoteService } from '../host/RemoteService.ts'
import { createPinVerifier, hashPin, type StepUpVerifier } from '../PinVerifier.ts'
import { WebSocketRelayTransport } from '../relay/WebSocketRelayTransport.ts'
import { Phone } from './Phone.ts'
import { startRelay } from './relay.ts'

const ALL: readonly DevicePermission[] = ['view', 'start', 'approve', 'approve_consequential', 'manage']

/** An engine whose one tool deletes something, reachable through a relay. */
export async function openHost(given: Partial<RemoteServiceOptions> = {}, stepUp?: StepUpVerifier) {
  const { engine, store } = await testEngine({
    tools: [testTool('remove', { class: 'delete' })],
    script: [call('remove'), finish('Gone.')],
  })
  const relay = await startRelay()
  const identity = await loadOrCreateHostIdentity({
    hostId: () => 'host-desk',
    hostName: () => 'Desk',
    loadHostKey: async () => undefined,
    saveHostKey: async () => {},
  })
  const registry = new StoreDeviceRegistry(store)
  const prompts: PairingPrompt[] = []
  const pin = await hashPin('4711')
  const open = async () => {
    const service = new RemoteService({
      api: engine,
      transport: new WebSocketRelayTransport({ url: relay.url, identity }),
      registry,
      identity,
      stepUp: stepUp ?? createPinVerifier(() => pin, { delayMs: 0 }),
      options: {
        presence: () => 'online',
        views: {
          task: ({ id, state }) => ({ id, state }),
          approval: ({ id }) => ({ id }),
          event: ({ type }) => ({ type }),
        },
        onPairing: prompt => void prompts.push(prompt),
        pushSender: () => undefined,
        ...given,
      },
    })
    await service.start()
    onTestFinished(() => service.stop())
    return service
  }
  const service = await open()
  /** As after a new start of the application. */
  const restart = () => {
    service.stop()
    return open()
  }
  return { engine, relay, registry, service, prompts, restart }
}

/** A phone that the owner let in with these rights, and that has opened its channel. */
export async function pairedPhone(
  { relay, service, prompts }: Awaited<ReturnType<typeof openHost>>,
  rights = ALL,
) {
  const phone = new Phone('phone.1', relay)
  phone.pair(service.startPairing(relay.url, 'local').encoded)
  await expect.poll(() => prompts.length).toBe(1)
  prompts.pop()?.confirm(rights, null)
  await expect
    .poll(() => phone.frames.at(-1))
    .toMatchObject({ kind: 'pair_result', ok: true, hostName: 'Desk' })
  phone.connect()
  await expect
    .poll(() => phone.messages[0])
    .toEqual({
      topic: 'status',
      data: { ready: true, presence: 'online' },
    })
  return { phone, ask: phone.ask.bind(phone) }
}
