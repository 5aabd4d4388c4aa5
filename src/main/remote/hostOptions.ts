import { letsHear, type SqliteStore, type TaskEngine } from '@velmora/core'
import type { Logger } from '@velmora/ground'
import {
  type AccountTrust,
  DirectPushSender,
  type RemoteHostOptions,
  type RemoteViews,
} from '@velmora/remote-host'
import type { DeviceKeys } from './DeviceKeys.ts'
import type { RemoteChoices } from './RemoteChoices.ts'

/** Some push services take nothing from a sender without any contact. */
const PLACEHOLDER_CONTACT = 'mailto:notifications@velmora.example'

export interface HostSurroundings {
  readonly engine: TaskEngine
  readonly store: SqliteStore
  readonly keys: DeviceKeys
  readonly choices: RemoteChoices
  readonly views: RemoteViews
  readonly trust: () => AccountTrust | undefined
  readonly log: Logger
  readonly changed: () => void
}

/** How a remote host runs that is started now. Fails when a key can't be read or kept. */
export async function hostOptions(
  surroundings: HostSurroundings,
  relayUrl: string,
): Promise<Omit<RemoteHostOptions, 'stepUp' | 'onPairing' | 'onUnreachable'>> {
  const { engine, store, keys, choices, views, trust, changed, log } = surroundings
  const authorities = choices.authorities()
  const pushExtraOrigins = choices.testPushOrigins()
  const push = await pushSender(surroundings, pushExtraOrigins)
  const identity = await keys.identity()
  const account = trust()
  return {
    api: engine,
    store,
    identity,
    relayUrl,
    ...(authorities !== undefined && { authorities }),
    presence() {
      if (!engine.isAutomationEnabled()) return 'automation_off'
      return engine.foregroundOwner() ? 'busy' : 'online'
    },
    views,
    ...(push && { push }),
    pushAllow: (kind, taskId) => letsHear(store.getAgent(store.getTask(taskId)?.agentId ?? ''), kind),
    pushExtraOrigins,
    onDevicesChanged: changed,
    log: message => log.info(message),
    ...(account && { account }),
  }
}

async function pushSender(
  { choices, keys }: HostSurroundings,
  extraOrigins: readonly string[],
): Promise<RemoteHostOptions['push']> {
  const mode = choices.pushMode()
  if (mode === 'off') return undefined
  if (mode === 'relay') return mode
  const subject = choices.pushContact() ?? PLACEHOLDER_CONTACT
  return new DirectPushSender({ keys: await keys.vapid(), subject, extraOrigins })
}
