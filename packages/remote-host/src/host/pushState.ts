import type { PushTopic } from '../DeviceRegistry.ts'
import type { HostContext } from './HostContext.ts'

/** What a device learns about its notifications on this computer. */
export interface DevicePushState {
  readonly available: boolean
  readonly applicationServerKey: string | null
  readonly sender: 'direct' | 'relay' | null
  /** False only when the owner turned them off here. */
  readonly allowedByHost: boolean
  readonly subscribed: boolean
  readonly endpoint: string | null
  readonly topics: readonly PushTopic[]
  readonly details: boolean
  readonly lastError: string | null
}

export function pushState({ registry, options }: HostContext, deviceId: string): DevicePushState {
  const sender = options.pushSender()
  const device = registry.get(deviceId)
  const push = device?.push
  const applicationServerKey = sender?.applicationServerKey() ?? null
  return {
    available: applicationServerKey !== null,
    applicationServerKey,
    sender: sender?.kind ?? null,
    allowedByHost: device?.notifications !== false,
    subscribed: Boolean(push),
    endpoint: push?.subscription.endpoint ?? null,
    topics: push?.topics ?? [],
    details: push?.details ?? false,
    lastError: push?.lastError ?? null,
  }
}
