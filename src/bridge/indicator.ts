import type { PageHost } from '@velmora/platform'
import { INDICATOR_CHANNELS, type IndicatorBridge } from '../shared/indicator.ts'

declare const host: PageHost

/** The object `indicator` of the control indicator's page. */
const indicator: IndicatorBridge = {
  async stop() {
    await host.request(INDICATOR_CHANNELS.stop, [])
  },
  setInteractive: interactive => host.send(INDICATOR_CHANNELS.interactive, [interactive === true]),
  onState: listener => host.on(INDICATOR_CHANNELS.state, state => listener(state)),
}

Object.defineProperty(globalThis, 'indicator', { value: Object.freeze(indicator) })
