import type { Socket } from 'node:net'

declare module '@particle/dbus-next' {
  interface MessageBus {
    /** The package tells nobody when the bus has gone; its socket does. */
    readonly _connection: { readonly stream: Socket }
  }
}
