import { ConnectionService } from '@velmora/connections'
import { defaultRedactor } from '@velmora/ground'
import { connectionMethods } from '../bridge/connections.ts'
import type { Core } from './createServices.ts'
import type { ServicePart } from './ServicePart.ts'

/** The connections to outside apps and services, whose tokens are kept with the application's other secrets. */
export function connectionsPart({ store, registry, secrets, log }: Core): ServicePart {
  const isReady = (provider: string) =>
    registry
      .providers()
      .find(({ id }) => id === provider)
      ?.status().state === 'ready'
  const connections = new ConnectionService({
    store,
    registry,
    secrets: {
      get: id => secrets.get(secretOf(id)),
      set: (id, value) => secrets.set(secretOf(id), value),
      delete: id => secrets.delete(secretOf(id)),
    },
    environment: () => ({ browserReady: isReady('browser'), desktopReady: isReady('desktop') }),
    redactor: defaultRedactor,
    log: message => log.info(message),
  })
  return {
    name: 'connections',
    service: connections,
    bridge: ({ platform, window }) =>
      connectionMethods({
        connections,
        platform,
        mainWindow: () => window.get(),
        connectionsChanged: () => window.send({ type: 'connections.changed' }),
        agentsChanged: () => window.send({ type: 'agents.changed' }),
      }),
    // Nothing else waits for outside programs.
    start: () => void connections.start(),
    stop: () => connections.stop(),
  }
}

function secretOf(connectionId: string): string {
  return `connection.${connectionId}`
}
