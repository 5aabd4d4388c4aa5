import { setTimeout } from 'node:timers/promises'
import type { XEvent, XProperty, XServer } from 'x11'
import { ask, type Display } from '../system/display.ts'
import type { SystemWindows } from './SystemWindow.ts'
import { XWindow } from './XWindow.ts'

const SUBSTRUCTURE_NOTIFY = 0x80000
const PROPERTY_CHANGE = 0x400000
const NEWS_TIMEOUT_MS = 5000

/** The browser's windows on an X11 display. */
export class XWindows implements SystemWindows {
  readonly #display: Display

  constructor(display: Display) {
    this.#display = display
  }

  async isAvailable(): Promise<boolean> {
    return (await this.#display.connect()) !== null
  }

  async claim(host: string, open: () => Promise<void>): Promise<XWindow | null> {
    const server = await this.#display.connect()
    if (!server) {
      await open()
      return null
    }
    const { client, screen } = server
    const candidates = new Set<number>()
    let hear = (_event: XEvent): void => {}
    const claimed = new Promise<XWindow>(resolve => {
      const look = async (window: number): Promise<void> => {
        const name = await readClass(server, window)
        if (name.includes(host) && candidates.delete(window)) resolve(new XWindow(server, window))
      }
      hear = event => {
        if (event.name === 'CreateNotify' && !event.overrideRedirect) {
          candidates.add(event.wid)
          client.ChangeWindowAttributes(event.wid, { eventMask: PROPERTY_CHANGE })
          void look(event.wid)
        }
        if (event.name === 'PropertyNotify' && event.atom === client.atoms.WM_CLASS) void look(event.wid)
      }
    })
    client.on('event', hear)
    client.ChangeWindowAttributes(screen[0].root, { eventMask: SUBSTRUCTURE_NOTIFY })
    try {
      await open()
      // Its page is there, so the window has been made; only the news of it may be late.
      return await Promise.race([claimed, setTimeout(NEWS_TIMEOUT_MS, null, { ref: false })])
    } finally {
      client.off('event', hear)
      for (const watched of [screen[0].root, ...candidates])
        client.ChangeWindowAttributes(watched, { eventMask: 0 })
    }
  }
}

/** By what programs are known to the desktop; the browser puts the page's host in it. */
async function readClass({ client }: XServer, window: number): Promise<string> {
  const read = ask<XProperty>(reply =>
    client.GetProperty(0, window, client.atoms.WM_CLASS ?? 0, 0, 0, 256, reply),
  )
  // Some windows live only for a moment.
  return read.then(
    ({ data }) => data.toString(),
    () => '',
  )
}
