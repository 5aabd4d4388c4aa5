import type { PageHost } from '@velmora/platform'
import { INTERACTIVE_CHANNEL, STATE_CHANNEL, STOP_CHANNEL } from '../shared/indicator.ts'

declare const host: PageHost

/** The object `indicator` of the control indicator's page. */
const indicator = {
  async stop() {
    await host.request(STOP_CHANNEL, [])
  },
  setInteractive: (interactive: unknown) => host.send(INTERACTIVE_CHANNEL, [interactive === true]),
  onState: (listener: (state: unknown) => void) => host.on(STATE_CHANNEL, state => listener(state)),
}

Object.defineProperty(globalThis, 'indicator', { value: Object.freeze(indicator) })
