import { hostname } from 'node:os'
import type { ProviderStatus, TaskEngine, ToolRegistry } from '@velmora/core'
import { str } from '@velmora/ground/validate'
import type { Platform } from '@velmora/platform'
import type { ApplicationMethods } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'
import type { Handlers } from './registerIpc.ts'
import { CATEGORY_LABELS } from './toolGroups.ts'

interface ApplicationServices {
  readonly platform: {
    readonly host: Platform['host']
    readonly desktop: Pick<Platform['desktop'], 'openAddress'>
  }
  readonly engine: TaskEngine
  readonly registry: ToolRegistry
  readonly statuses: () => readonly ProviderStatus[]
  readonly engineReady: () => boolean
  /** Marks the page as listening for events, and hands over where it was asked to go meanwhile. */
  readonly rendererSubscribed: () => Route | null
}

export function applicationMethods(services: ApplicationServices): Handlers<ApplicationMethods> {
  const { platform, engine, registry, statuses, engineReady, rendererSubscribed } = services
  const { host, desktop } = platform
  return {
    getAppInfo: () => ({
      version: host.version,
      shellVersion: host.layerVersion,
      platform: process.platform,
      hostname: hostname(),
      packaged: host.installed,
    }),
    getAppState: () => ({
      automationEnabled: engine.isAutomationEnabled(),
      foregroundOwnerId: engine.foregroundOwner()?.id ?? null,
      engineReady: engineReady(),
      pendingNavigation: rendererSubscribed(),
    }),
    openWebPage: address => desktop.openAddress(str(address, 'The address', { max: 8_000 })),
    providerStatuses: statuses,
    listTools: () =>
      registry
        .all()
        .map(({ name, title, category }) => ({ name, title, category, group: CATEGORY_LABELS[category] })),
  }
}
