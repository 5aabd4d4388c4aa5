import type { Rect } from '../platform.ts'
import type { Look, SystemWindow } from '../windows/SystemWindow.ts'
import { identify } from './identity.ts'
import { later, lazy, type NativeFunction } from './native.ts'
import { readScreens, rectAt } from './screens.ts'
import { markEntry, showEntry } from './taskbar.ts'

const STYLE = -16
const EXTENDED_STYLE = -20
const OWNER = -8

const RESIZABLE = 0x00040000 | 0x00010000
const TOOL_WINDOW = 0x00000080
const WITHOUT_FOCUS = 0x08000000
const PASSES_CLICKS = 0x00000020 | 0x00080000

const HIDE = 0
const SHOW_WITHOUT_FOCUS = 4
const RESTORE = 9

const KEEP_SIZE = 0x0001
const KEEP_PLACE = 0x0002
const KEEP_ORDER = 0x0004
const KEEP_FOCUS = 0x0010
const ABOVE_ALL = -1
const OPAQUE = 2

/** By this the desktop helper knows what a screenshot must not show. */
const STRIP_MARK = 'VelmoraStrip'

interface Details {
  /** Starts the application when the user has pinned its entry in the taskbar. */
  readonly command: string
  /** The browser draws its page into a window of this class, inside the frame that it draws itself. */
  readonly pageClass: string
}

/** Far from every screen, where windows wait for their first picture. */
export const ASIDE = -20_000

/**
 * A window of the browser on Windows, which lets other programs move, hide and style its windows. The calls run on other
 * threads: they wait for the browser, and the application must not.
 */
export class WinWindow implements SystemWindow {
  readonly id: number
  readonly #command: string
  readonly #pageClass: string
  #appeared = false

  constructor(id: number, { command, pageClass }: Details) {
    this.id = id
    this.#command = command
    this.#pageClass = pageClass
    showEntry(id, false)
  }

  async appear({ resizable, over, placed }: Look, focus: boolean): Promise<void> {
    const { showWindow } = functions()
    if (!this.#appeared) {
      this.#appeared = true
      identify(this.id, this.#command)
      if (!resizable) await this.#changeStyle(STYLE, 0, RESIZABLE)
      if (over) await later(functions().setLong, this.id, OWNER, over.id)
      if (!placed) await this.#centre(over)
      showEntry(this.id, true)
    }
    const isAway =
      !(await later(functions().isVisible, this.id)) || (await later(functions().isMinimised, this.id))
    if (isAway) await later(showWindow, this.id, focus ? RESTORE : SHOW_WITHOUT_FOCUS)
  }

  async leaveTaskbar(): Promise<void> {
    await later(functions().showWindow, this.id, HIDE)
  }

  async activate(): Promise<void> {
    await later(functions().setForeground, this.id)
  }

  async isActive(): Promise<boolean> {
    return functions().foreground() === this.id
  }

  async appearAbove(): Promise<void> {
    const { setProp, showWindow, setPlace } = functions()
    setProp(this.id, STRIP_MARK, 1)
    await this.#changeStyle(EXTENDED_STYLE, TOOL_WINDOW | WITHOUT_FOCUS, 0)
    await later(showWindow, this.id, SHOW_WITHOUT_FOCUS)
    await later(setPlace, this.id, ABOVE_ALL, 0, 0, 0, 0, KEEP_SIZE | KEEP_PLACE | KEEP_FOCUS)
  }

  async trim({ x, y, width, height }: Rect): Promise<void> {
    const { findChild, makeRegion, setRegion } = functions()
    const page = findChild(this.id, 0, this.#pageClass, null)
    if (!page) return
    const [whole, inner] = [placeOf(this.id), placeOf(page)]
    const [left, top] = [inner.x - whole.x, inner.y - whole.y]
    await this.#moveTo({
      x: x - left,
      y: y - top,
      width: width + whole.width - inner.width,
      height: height + whole.height - inner.height,
    })
    // The window owns the region from then on.
    await later(setRegion, this.id, makeRegion(left, top, left + width, top + height), true)
  }

  async restAside(): Promise<void> {
    await later(functions().showWindow, this.id, HIDE)
  }

  async passClicks(on: boolean): Promise<void> {
    await this.#changeStyle(EXTENDED_STYLE, on ? PASSES_CLICKS : 0, on ? 0 : PASSES_CLICKS)
    // A layered window shows nothing until it has been told how opaque it is.
    if (on) await later(functions().setOpacity, this.id, 0, 255, OPAQUE)
  }

  async pointer(): Promise<readonly [x: number, y: number]> {
    const place = new Int32Array(2)
    functions().pointer(place)
    return [place[0] ?? 0, place[1] ?? 0]
  }

  async setBadge(png: Uint8Array | null, text: string): Promise<boolean> {
    return markEntry(this.id, png, text)
  }

  /** On a small screen a window is smaller: the taskbar would lie over its lower end. */
  async #centre(over: SystemWindow | null): Promise<void> {
    const free = readScreens().find(({ primary }) => primary)?.workArea
    if (!free) return
    const whole = placeOf(this.id)
    const width = Math.min(whole.width, free.width)
    const height = Math.min(whole.height, free.height)
    const area = over ? placeOf(over.id) : free
    const x = Math.max(area.x, area.x + (area.width - width) / 2)
    const y = Math.max(area.y, area.y + (area.height - height) / 2)
    await this.#moveTo({ x, y, width, height })
  }

  async #moveTo({ x, y, width, height }: Rect): Promise<void> {
    const [left, top, wide, high] = [x, y, width, height].map(Math.round)
    await later(
      functions().setPlace,
      this.id,
      0,
      left ?? 0,
      top ?? 0,
      wide ?? 0,
      high ?? 0,
      KEEP_ORDER | KEEP_FOCUS,
    )
  }

  async #changeStyle(which: number, add: number, remove: number): Promise<void> {
    const { getLong, setLong } = functions()
    const before = getLong(this.id, which)
    const after = (before | add) & ~remove
    if (after !== before) await later(setLong, this.id, which, after)
  }
}

function placeOf(window: number): Rect {
  const edges = Buffer.alloc(16)
  functions().getPlace(window, edges)
  return rectAt(edges, 0)
}

const functions = lazy(koffi => {
  const user32 = koffi.load('user32.dll')
  const showWindow: NativeFunction<[window: number, how: number], boolean> = user32.func(
    'bool __stdcall ShowWindow(intptr window, int how)',
  )
  const isVisible: NativeFunction<[window: number], boolean> = user32.func(
    'bool __stdcall IsWindowVisible(intptr window)',
  )
  const isMinimised: NativeFunction<[window: number], boolean> = user32.func(
    'bool __stdcall IsIconic(intptr window)',
  )
  const setForeground: NativeFunction<[window: number], boolean> = user32.func(
    'bool __stdcall SetForegroundWindow(intptr window)',
  )
  const foreground: () => number = user32.func('intptr __stdcall GetForegroundWindow()')
  const getLong: (window: number, which: number) => number = user32.func(
    'intptr __stdcall GetWindowLongPtrW(intptr window, int which)',
  )
  const setLong: NativeFunction<[window: number, which: number, value: number], number> = user32.func(
    'intptr __stdcall SetWindowLongPtrW(intptr window, int which, intptr value)',
  )
  const setPlace: NativeFunction<
    [window: number, order: number, x: number, y: number, width: number, height: number, flags: number],
    boolean
  > = user32.func(
    'bool __stdcall SetWindowPos(intptr window, intptr order, int x, int y, int width, int height, uint32 flags)',
  )
  const getPlace: (window: number, edges: Buffer) => boolean = user32.func(
    'bool __stdcall GetWindowRect(intptr window, void *edges)',
  )
  const findChild: (parent: number, after: number, className: string, title: null) => number = user32.func(
    'intptr __stdcall FindWindowExW(intptr parent, intptr after, str16 className, str16 title)',
  )
  const setRegion: NativeFunction<[window: number, region: number, redraw: boolean], number> = user32.func(
    'int __stdcall SetWindowRgn(intptr window, intptr region, bool redraw)',
  )
  const setOpacity: NativeFunction<[window: number, key: number, alpha: number, flags: number], boolean> =
    user32.func(
      'bool __stdcall SetLayeredWindowAttributes(intptr window, uint32 key, uint8 alpha, uint32 flags)',
    )
  const setProp: (window: number, name: string, value: number) => boolean = user32.func(
    'bool __stdcall SetPropW(intptr window, str16 name, intptr value)',
  )
  const pointer: (place: Int32Array) => boolean = user32.func('bool __stdcall GetCursorPos(void *place)')
  const makeRegion: (left: number, top: number, right: number, bottom: number) => number = koffi
    .load('gdi32.dll')
    .func('intptr __stdcall CreateRectRgn(int left, int top, int right, int bottom)')
  return {
    showWindow,
    isVisible,
    isMinimised,
    setForeground,
    foreground,
    getLong,
    setLong,
    setPlace,
    getPlace,
    findChild,
    setRegion,
    setOpacity,
    setProp,
    pointer,
    makeRegion,
  }
})
