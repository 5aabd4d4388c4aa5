import type { XServer } from 'x11'
import { ask } from '../system/display.ts'

/** How a window differs from an ordinary one. */
export interface XLook {
  readonly frame: boolean
  readonly resizable: boolean
  readonly focusable: boolean
  readonly inTaskbar: boolean
  readonly onTop: boolean
  readonly everyWorkspace: boolean
  /** In device pixels. */
  readonly minimum: readonly [width: number, height: number]
  /** The window that this one asks something about. */
  readonly over: XWindow | null
}

const REPLACE = 0
const CARDINAL = 6
const ATOM = 4
const STRING = 31
const WM_HINTS = 35
const WM_NORMAL_HINTS = 40
const WM_SIZE_HINTS = 41
const WM_CLASS = 67
const WM_TRANSIENT_FOR = 68
const WINDOW = 33

const TO_WINDOW_MANAGER = 0x180000

const OUTSIDE_TASKBAR = ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER']

/** Far from every screen, where windows wait for their first picture. */
const ASIDE = -20_000

/** A window of the browser, told to the window manager as what it is. */
export class XWindow {
  readonly #server: XServer
  readonly #id: number
  #aside = false

  constructor(server: XServer, id: number) {
    this.#server = server
    this.#id = id
  }

  /** Keeps the window from the window manager, so that it can paint before it appears. */
  putAside(): void {
    const { client } = this.#server
    this.#aside = true
    client.ChangeWindowAttributes(this.#id, { overrideRedirect: 1 })
    client.ConfigureWindow(this.#id, { x: ASIDE, y: ASIDE })
  }

  /**
   * Lets the window manager show the window, for the first time or again after `leaveTaskbar`. `placed` says that it
   * already has the place that it shall appear at.
   */
  async appear(look: XLook, { focus, placed }: { focus: boolean; placed: boolean }): Promise<void> {
    if (!this.#aside) {
      if (look.inTaskbar) await this.#changeStates('remove', OUTSIDE_TASKBAR)
      return
    }
    const { client } = this.#server
    this.#aside = false
    client.UnmapWindow(this.#id)
    client.ChangeWindowAttributes(this.#id, { overrideRedirect: 0 })
    await this.#describe(look, placed)
    // Zero asks the window manager to leave the focus where it is.
    if (!focus || !look.focusable) await this.#set('_NET_WM_USER_TIME', CARDINAL, [0])
    client.MapWindow(this.#id)
  }

  /** A minimised window is then as good as closed: only the application can bring it back. */
  async leaveTaskbar(): Promise<void> {
    await this.#changeStates('add', OUTSIDE_TASKBAR)
  }

  async activate(): Promise<void> {
    const asPager = 2
    await this.#askWindowManager('_NET_ACTIVE_WINDOW', [asPager])
  }

  async #changeStates(change: 'add' | 'remove', states: readonly string[]): Promise<void> {
    const atoms = await Promise.all(states.map(state => this.#atom(state)))
    await this.#askWindowManager('_NET_WM_STATE', [change === 'add' ? 1 : 0, ...atoms])
  }

  async #askWindowManager(request: string, data: readonly number[]): Promise<void> {
    const { client, screen } = this.#server
    const type = await this.#atom(request)
    const message = { name: 'ClientMessage', format: 32, wid: this.#id, message_type: type, data } as const
    client.SendEvent(screen[0].root, 0, TO_WINDOW_MANAGER, message)
  }

  async #describe(look: XLook, placed: boolean): Promise<void> {
    const { frame, resizable, focusable, inTaskbar, onTop, everyWorkspace, over } = look
    const { client } = this.#server
    client.ChangeProperty(REPLACE, this.#id, WM_CLASS, STRING, 8, 'velmora\0Velmora\0')
    await this.#sizes(look, placed)
    if (!frame) await this.#set('_MOTIF_WM_HINTS', await this.#atom('_MOTIF_WM_HINTS'), [2, 0, 0, 0, 0])
    if (!focusable)
      client.ChangeProperty(REPLACE, this.#id, WM_HINTS, WM_HINTS, 32, [1, 0, 0, 0, 0, 0, 0, 0, 0])
    if (!focusable) await this.#set('WM_PROTOCOLS', ATOM, [await this.#atom('WM_DELETE_WINDOW')])
    if (frame && !resizable)
      await this.#set('_NET_WM_WINDOW_TYPE', ATOM, [await this.#atom('_NET_WM_WINDOW_TYPE_DIALOG')])
    if (over) client.ChangeProperty(REPLACE, this.#id, WM_TRANSIENT_FOR, WINDOW, 32, [over.#id])
    const states = [
      onTop && '_NET_WM_STATE_ABOVE',
      over && '_NET_WM_STATE_MODAL',
      everyWorkspace && '_NET_WM_STATE_STICKY',
      ...(inTaskbar ? [] : OUTSIDE_TASKBAR),
    ].filter(state => typeof state === 'string')
    await this.#set('_NET_WM_STATE', ATOM, await Promise.all(states.map(state => this.#atom(state))))
  }

  /** Without a place of its own, the window goes where the window manager puts it. */
  async #sizes({ resizable, minimum }: XLook, placed: boolean): Promise<void> {
    const { client } = this.#server
    const { width, height } = await ask<{ width: number; height: number }>(reply =>
      client.GetGeometry(this.#id, reply),
    )
    const [hasPlace, hasSize, hasMinimum, hasMaximum] = [1 << 2, 1 << 3, 1 << 4, 1 << 5]
    const flags = (placed ? hasPlace : 0) | hasSize | hasMinimum | (resizable ? 0 : hasMaximum)
    const smallest = resizable ? minimum : [width, height]
    const hints = [flags, 0, 0, width, height, ...smallest, width, height, 0, 0, 0, 0, 0, 0, 0, 0, 0]
    client.ChangeProperty(REPLACE, this.#id, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, hints)
  }

  async #set(property: string, type: number, values: readonly number[]): Promise<void> {
    const { client } = this.#server
    client.ChangeProperty(REPLACE, this.#id, await this.#atom(property), type, 32, values)
  }

  #atom(name: string): Promise<number> {
    return ask(reply => this.#server.client.InternAtom(false, name, reply))
  }
}
