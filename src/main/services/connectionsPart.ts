import { type Connection, ConnectionService, keepsSecrets } from '@velmora/connections'
import { defaultRedactor, pause, within } from '@velmora/ground'
import type { MainWindow } from '../app/MainWindow.ts'
import { connectionMethods } from '../bridge/connections.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

/** How long the start of their programs waits for the window, and then leaves it to draw. */
const WINDOW_MS = 10_000
const DRAWING_MS = 500
/** How long further services wait for slow ones; the tools of those join when they are there. */
const START_GRACE_MS = 10_000
/** How long the user isn't told of trouble: right after the start of the computer, much isn't there yet. */
const PASSING_MS = 120_000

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
      refresh: () => secrets.refresh(),
    },
    environment: () => ({ browserReady: isReady('browser'), desktopReady: isReady('desktop') }),
    redactor: defaultRedactor,
    log: message => log.info(message),
  })
  let window: MainWindow | undefined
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
    attach({ window: main, notifier }) {
      window = main
      const tell = (id: string) => {
        const { service, trouble } = connections.get(id) ?? {}
        const title = trouble?.needsSignIn ? `Sign in to ${service}` : `${service} no longer works`
        if (trouble) notifier.warn(title, trouble.detail, { view: 'connections' })
      }
      const offs = [
        connections.subscribe(({ id, trouble }, { isNews }) => {
          main.send({ type: 'connections.changed' })
          if (!isNews || !trouble) return
          if (trouble.kind === 'server') setTimeout(() => tell(id), PASSING_MS).unref()
          else tell(id)
        }),
        secrets.subscribe(() => connections.retry()),
      ]
      return () => {
        for (const off of offs) off()
      }
    },
    async start(isClosed) {
      const all = connections.list()
      if (all.length === 0) return
      // What the user approves right after the start must find its tool.
      await connections.offer()
      if (window?.get()) {
        await within(window.listening(), WINDOW_MS)
        await pause(DRAWING_MS)
      }
      if (isClosed()) return
      const agents = store.listAgents()
      // A server that no agent may use would only take memory. Its first call starts it.
      const isNeeded = ({ id, config }: Connection) =>
        config.method !== 'mcp' || agents.some(({ accounts }) => accounts.includes(id))
      const startServers = async () => {
        // A keyring that asks for its password holds up only those who need it.
        const free = connections.start(each => !keepsSecrets(each) && isNeeded(each))
        if (all.some(keepsSecrets)) await secrets.retry()
        await Promise.all([free, connections.start(each => keepsSecrets(each) && isNeeded(each))])
      }
      await within(startServers(), START_GRACE_MS)
    },
    stop: () => connections.stop(),
    wake() {
      void secrets.refresh()
      connections.retry()
    },
  }
}

function secretOf(connectionId: string): string {
  return `connection.${connectionId}`
}
