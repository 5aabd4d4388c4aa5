import { StoreDeviceRegistry } from './DeviceRegistry.ts'
import type { HostIdentity } from './HostIdentity.ts'
import type { RemoteApi, RemoteServiceOptions } from './host/RemoteApi.ts'
import { RemoteService } from './host/RemoteService.ts'
import type { StepUpVerifier } from './PinVerifier.ts'
import { type PushSender, RelayPushSender } from './push/PushSender.ts'

export interface RemoteHostOptions extends Omit<RemoteServiceOptions, 'pushSender'> {
  readonly api: RemoteApi
  readonly store: ConstructorParameters<typeof StoreDeviceRegistry>[0]
  readonly identity: HostIdentity
  readonly relayUrl: string
  /** PEM text of those who may vouch for the relay, in place of the public ones. */
  readonly authorities?: string
  /** Hears why the relay can't be reached while that is tried again, and null once it is. */
  readonly onUnreachable?: (reason: string | null) => void
  readonly stepUp: StepUpVerifier
  /** Sends notifications from here; "relay" leaves that to the relay, and without it there are none. */
  readonly push?: PushSender | 'relay'
}

export interface RemoteHostHandle {
  readonly service: RemoteService
  relayConnected(): boolean
  /** Once the certificate was renewed. */
  registerAnew(): void
  /** The relay then turns the device away itself. */
  forwardRevocation(statement: unknown): void
}

/** Brings this computer to the relay. Done once the relay has accepted it; the signal ends it at any time. */
export async function startRemoteHost(
  options: RemoteHostOptions,
  signal: AbortSignal,
): Promise<RemoteHostHandle> {
  const { api, store, identity, relayUrl: url, authorities, onUnreachable, stepUp, push, ...others } = options
  // Most computers have no relay, and start without what speaks with one.
  const { WebSocketRelayTransport } = await import('./relay/WebSocketRelayTransport.ts')
  signal.throwIfAborted()
  const transport = new WebSocketRelayTransport({
    url,
    identity,
    ...(authorities !== undefined && { authorities }),
    certificate: () => options.account?.hostCert(),
    onUnreachable,
  })
  const sender = push === 'relay' ? new RelayPushSender(transport) : push
  const service = new RemoteService({
    api,
    transport,
    registry: new StoreDeviceRegistry(store),
    identity,
    stepUp,
    options: { ...others, pushSender: () => sender },
  })
  signal.addEventListener('abort', () => service.stop(), { once: true })
  await service.start()
  return {
    service,
    relayConnected: () => transport.connected,
    registerAnew: () => transport.registerAnew(),
    forwardRevocation: revocation => transport.sendControl({ t: 'revocation', revocation }),
  }
}
