import type { XPointer, XServer, XShape } from 'x11'
import { ask, readRootProperty } from '../system/display.ts'
import type { Look, SystemWindow } from './SystemWindow.ts'

const REPLACE = 0
const ATOM = 4
const CARDINAL = 6
const STRING = 31
const WINDOW = 33
const WM_NORMAL_HINTS = 40
const WM_SIZE_HINTS = 41
const WM_CLASS = 67
const WM_TRANSIENT_FOR = 68

const TO_WINDOW_MANAGER = 0x180000
const OUTSIDE_TASKBAR = ['_NET_WM_STATE_SKIP_TASKBAR', '_NET_WM_STATE_SKIP_PAGER']

/** On a small screen a window may get smaller than its minimum: frame and panels need room, too. */
const MOST_OF_SCREEN = 0.8

/** Far from every screen, where windows wait for their first picture. */
const ASIDE = -20_000

/**
 * A window of the browser on an X11 display. It begins without the window manager's knowledge, and is handed over to it
 * when it appears as an ordinary one.
 */
export class XWindow implements SystemWindow {
  readonly #server: XServer
  readonly id: number
  #managed = false

  constructor(server: XServer, id: number) {
    this.#server = server
    this.id = id
    server.client.ChangeWindowAttributes(id, { overrideRedirect: 1, eventMask: 0 })
    this.#moveAside()
  }

  async appear(look: Look, focus: boolean): Promise<void> {
    if (this.#managed) return this.#changeStates('remove', OUTSIDE_TASKBAR)
    const { client } = this.#server
    this.#managed = true
    client.UnmapWindow(this.id)
    client.ChangeWindowAttributes(this.id, { overrideRedirect: 0 })
    await this.#describe(look)
    // Zero asks the window manager to leave the focus where it is.
    if (!focus) await this.#set('_NET_WM_USER_TIME', CARDINAL, [0])
    client.MapWindow(this.id)
  }

  leaveTaskbar(): Promise<void> {
    return this.#changeStates('add', OUTSIDE_TASKBAR)
  }

  async activate(): Promise<void> {
    const asPager = 2
    await this.#askWindowManager('_NET_ACTIVE_WINDOW', [asPager])
  }

  async isActive(): Promise<boolean> {
    const active = await readRootProperty(this.#server, '_NET_ACTIVE_WINDOW')
    return active.length >= 4 && active.readUInt32LE() === this.id
  }

  async appearAbove(): Promise<void> {
    await this.#set('_NET_WM_STATE', ATOM, [])
    this.#server.client.RaiseWindow(this.id)
  }

  /** The browser takes the window for minimised then, and its page rests. */
  async restAside(): Promise<void> {
    await this.#set('_NET_WM_STATE', ATOM, [await this.#atom('_NET_WM_STATE_HIDDEN')])
    this.#moveAside()
  }

  async passClicks(on: boolean): Promise<void> {
    const shape = await ask<XShape>(reply => this.#server.client.require('shape', reply))
    const { Set: replace } = shape.Op
    const { Input: input } = shape.Kind
    if (on) shape.Rectangles(replace, input, this.id, 0, 0, [])
    else shape.Mask(replace, input, this.id, 0, 0, 0)
  }

  async pointer(): Promise<readonly [x: number, y: number]> {
    const { rootX, rootY } = await ask<XPointer>(reply => this.#server.client.QueryPointer(this.id, reply))
    return [rootX, rootY]
  }

  /** Without the window manager it has no frame. */
  async trim(): Promise<void> {}

  async setBadge(): Promise<boolean> {
    return false
  }

  #moveAside(): void {
    this.#server.client.ConfigureWindow(this.id, { x: ASIDE, y: ASIDE })
  }

  async #describe({ resizable, minimum, over, placed }: Look): Promise<void> {
    const { client, screen } = this.#server
    client.ChangeProperty(REPLACE, this.id, WM_CLASS, STRING, 8, 'velmora\0Velmora\0')
    const { width, height } = await ask<{ width: number; height: number }>(reply =>
      client.GetGeometry(this.id, reply),
    )
    const [hasPlace, hasSize, hasMinimum, hasMaximum] = [1 << 2, 1 << 3, 1 << 4, 1 << 5]
    const flags = (placed ? hasPlace : 0) | hasSize | hasMinimum | (resizable ? 0 : hasMaximum)
    const [minWidth, minHeight] = minimum
    const { pixel_width, pixel_height } = screen[0]
    const smallest = resizable
      ? [Math.min(minWidth, MOST_OF_SCREEN * pixel_width), Math.min(minHeight, MOST_OF_SCREEN * pixel_height)]
      : [width, height]
    const hints = [flags, 0, 0, width, height, ...smallest, width, height, 0, 0, 0, 0, 0, 0, 0, 0, 0]
    client.ChangeProperty(REPLACE, this.id, WM_NORMAL_HINTS, WM_SIZE_HINTS, 32, hints)
    // Window managers lay dialogs over the window that they belong to.
    if (!resizable || over)
      await this.#set('_NET_WM_WINDOW_TYPE', ATOM, [await this.#atom('_NET_WM_WINDOW_TYPE_DIALOG')])
    if (!over) return
    client.ChangeProperty(REPLACE, this.id, WM_TRANSIENT_FOR, WINDOW, 32, [over.id])
    await this.#set('_NET_WM_STATE', ATOM, [await this.#atom('_NET_WM_STATE_MODAL')])
  }

  async #changeStates(change: 'add' | 'remove', states: readonly string[]): Promise<void> {
    const atoms = await Promise.all(states.map(state => this.#atom(state)))
    await this.#askWindowManager('_NET_WM_STATE', [change === 'add' ? 1 : 0, ...atoms])
  }

  async #askWindowManager(request: string, data: readonly number[]): Promise<void> {
    const { client, screen } = this.#server
    const type = await this.#atom(request)
    const message = { name: 'ClientMessage', format: 32, wid: this.id, message_type: type, data } as const
    client.SendEvent(screen[0].root, 0, TO_WINDOW_MANAGER, message)
  }

  async #set(property: string, type: number, values: readonly number[]): Promise<void> {
    const { client } = this.#server
    client.ChangeProperty(REPLACE, this.id, await this.#atom(property), type, 32, values)
  }

  #atom(name: string): Promise<number> {
    return ask(reply => this.#server.client.InternAtom(false, name, reply))
  }
}
