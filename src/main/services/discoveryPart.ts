import type { DiscoveryService } from '@velmora/core'
import { discoveryMethods } from '../bridge/discovery.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

/** The work profile, and the automations that fit it. */
export function discoveryPart(core: Core, discovery: DiscoveryService): ServicePart {
  return {
    name: 'discovery',
    service: discovery,
    bridge: ({ settings, window }) =>
      discoveryMethods({
        discovery,
        model: () => core.modelFor(settings.operator()),
        discoveryChanged: () => window.send({ type: 'discovery.changed' }),
      }),
  }
}
