import type { XEvent, XProperty, XServer } from 'x11'
import { ask, type Display } from '../system/display.ts'
import { XWindow } from './XWindow.ts'

const SUBSTRUCTURE_NOTIFY = 0x80000
const PROPERTY_CHANGE = 0x400000
const CATCH_TIMEOUT_MS = 5000

/** Takes hold of the browser's windows on an X11 display before they appear there. */
export class XWindows {
  readonly #display: Display

  constructor(display: Display) {
    this.#display = display
  }

  async isAvailable(): Promise<boolean> {
    return (await this.#display.connect()) !== null
  }

  /**
   * The next window that the browser makes for a page of this host, put aside where nobody sees it. Null where
   * there is no such display. The function must be called before the browser is asked for the window.
   */
  async catchNext(host: string): Promise<() => Promise<XWindow | null>> {
    const server = await this.#display.connect()
    if (!server) return async () => null
    const { client, screen } = server
    const caught = new Promise<number | null>(resolve => {
      const candidates = new Set<number>()
      const look = async (window: number): Promise<void> => {
        const name = await readProperty(server, window, 'WM_CLASS').catch(() => Buffer.alloc(0))
        if (name.toString().includes(host)) finish(window)
      }
      const hear = (event: XEvent): void => {
        if (event.name === 'CreateNotify' && !event.overrideRedirect) {
          candidates.add(event.wid)
          client.ChangeWindowAttributes(event.wid, { eventMask: PROPERTY_CHANGE })
          void look(event.wid)
        }
        if (
          event.name === 'PropertyNotify' &&
          candidates.has(event.wid) &&
          event.atom === client.atoms.WM_CLASS
        )
          void look(event.wid)
      }
      const finish = (window: number | null): void => {
        clearTimeout(timer)
        client.off('event', hear)
        client.ChangeWindowAttributes(screen[0].root, { eventMask: 0 })
        for (const candidate of candidates) client.ChangeWindowAttributes(candidate, { eventMask: 0 })
        resolve(window)
      }
      const timer = setTimeout(finish, CATCH_TIMEOUT_MS, null)
      client.on('event', hear)
      client.ChangeWindowAttributes(screen[0].root, { eventMask: SUBSTRUCTURE_NOTIFY })
    })
    // Put aside at once, whenever the caller comes to ask.
    const window = caught.then(id => (id === null ? null : new XWindow(server, id)))
    return () => window
  }
}

export async function readProperty({ client }: XServer, window: number, name: string): Promise<Buffer> {
  const atom = await ask<number>(reply => client.InternAtom(false, name, reply))
  const anyType = 0
  const { data } = await ask<XProperty>(reply => client.GetProperty(0, window, atom, anyType, 0, 1024, reply))
  return data
}
