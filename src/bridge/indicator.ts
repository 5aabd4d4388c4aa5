import type { PageHost } from '@velmora/platform'
import { INDICATOR_CHANNELS } from '../shared/indicator.ts'

declare const host: PageHost

/** The object `indicator` of the control indicator's page. */
const indicator = {
  async stop() {
    await host.request(INDICATOR_CHANNELS.stop, [])
  },
  setInteractive: (interactive: unknown) => host.send(INDICATOR_CHANNELS.interactive, [interactive === true]),
  onState: (listener: (state: unknown) => void) =>
    host.on(INDICATOR_CHANNELS.state, state => listener(state)),
}

Object.defineProperty(globalThis, 'indicator', { value: Object.freeze(indicator) })
