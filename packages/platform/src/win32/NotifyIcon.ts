import { makeIcon } from './icons.ts'
import type { MenuEntry, News, Order, TrayLook } from './messages.ts'
import { lazy } from './native.ts'
import { shareForeground, user32 } from './user32.ts'

type Notice = Extract<Order, { do: 'notify' }>

const ADD = 0
const CHANGE = 1
const REMOVE = 2
const SET_VERSION = 4

const HAS_MESSAGE = 1
const HAS_ICON = 2
const HAS_TIP = 4
const HAS_NOTICE = 16
const SHOWS_TIP = 128

const OWN_PICTURE = 4
const LARGE_PICTURE = 32
const LARGE_ICON_SIZE = 32

/** The icon's own message, and what it says about itself. */
const FROM_ICON = 0x8001
const CHOSEN = new Set([0x0400, 0x0401])
const MENU_WANTED = 0x007b
const NOTICE_GONE = new Set([0x0403, 0x0404])
const NOTICE_CLICKED = 0x0405

/** Velmora's place in the tray, with its menu. Windows shows notifications of programs that have one. */
export class NotifyIcon {
  readonly #window: () => number
  readonly #tell: (news: News) => void
  readonly #taskbarMade = functions().registerMessage('TaskbarCreated')
  #look: TrayLook | null = null
  #added = false
  #icon = 0

  constructor(window: () => number, tell: (news: News) => void) {
    this.#window = window
    this.#tell = tell
  }

  show(look: TrayLook): boolean {
    this.#look = look
    const before = this.#icon
    this.#icon = makeIcon(look.icon)
    const shown = this.#place()
    if (before) user32().destroyIcon(before)
    return shown
  }

  remove(): boolean {
    this.#look = null
    const removed = this.#send(REMOVE, {})
    this.#added = false
    if (this.#icon) user32().destroyIcon(this.#icon)
    this.#icon = 0
    return removed
  }

  notify({ title, body, icon }: Notice): boolean {
    // Without a place in the tray it takes one until the notification has gone.
    if (!this.#added) {
      this.#icon ||= makeIcon(icon)
      if (!this.#place()) return false
    }
    const picture = makeIcon(icon, LARGE_ICON_SIZE)
    const shown = this.#send(CHANGE, {
      flags: HAS_NOTICE,
      noticeTitle: fit(title, 64),
      // An empty text would take the notification away.
      notice: fit(body || ' ', 256),
      noticeFlags: picture ? OWN_PICTURE | LARGE_PICTURE : 0,
      noticeIcon: picture,
    })
    if (picture) user32().destroyIcon(picture)
    return shown
  }

  /** Whether a message was for the icon. */
  hear(message: number, about: number): boolean {
    if (message === this.#taskbarMade) {
      // The desktop started anew, without any icon.
      this.#added = false
      if (this.#look) this.#place()
      return true
    }
    if (message !== FROM_ICON) return false
    const what = about & 0xffff
    if (CHOSEN.has(what)) {
      shareForeground()
      this.#tell({ tell: 'icon-click' })
    } else if (what === MENU_WANTED) this.#openMenu()
    else if (what === NOTICE_CLICKED) {
      shareForeground()
      this.#tell({ tell: 'notice-click' })
    }
    if ((what === NOTICE_CLICKED || NOTICE_GONE.has(what)) && !this.#look) this.remove()
    return true
  }

  #place(): boolean {
    const look = {
      flags: HAS_MESSAGE | HAS_ICON | HAS_TIP | SHOWS_TIP,
      message: FROM_ICON,
      icon: this.#icon,
      tip: fit(this.#look?.tip ?? 'Velmora', 128),
    }
    if (this.#added) return this.#send(CHANGE, look)
    this.#added = this.#send(ADD, look)
    if (this.#added) this.#send(SET_VERSION, { version: 4 })
    this.#tell({ tell: 'icon', shown: this.#added })
    return this.#added
  }

  #send(request: number, data: Partial<NotifyData>): boolean {
    return functions().notifyIcon(request, {
      size: functions().dataSize,
      window: this.#window(),
      id: 1,
      flags: 0,
      ...data,
    })
  }

  #openMenu(): void {
    const { createMenu, appendMenu, trackMenu, destroyMenu, pointer } = functions()
    const menu = createMenu()
    for (const entry of this.#look?.menu ?? [])
      appendMenu(menu, flagsOf(entry), entry?.id ?? 0, entry?.label ?? null)
    const place = new Int32Array(2)
    pointer(place)
    // Otherwise the menu stays when the user clicks beside it.
    user32().setForeground(this.#window())
    const returnChoice = 0x0100
    const chosen = trackMenu(menu, returnChoice, place[0] ?? 0, place[1] ?? 0, this.#window(), null)
    user32().postMessage(this.#window(), 0, 0, 0)
    destroyMenu(menu)
    if (chosen === 0) return
    shareForeground()
    this.#tell({ tell: 'menu', id: chosen })
  }
}

function flagsOf(entry: MenuEntry): number {
  if (entry === null) return 0x0800
  return entry.enabled ? 0 : 1
}

/** Windows keeps texts of a fixed length with a zero at the end. */
function fit(text: string, room: number): string {
  return text.length < room ? text : `${text.slice(0, room - 2).toWellFormed()}…`
}

interface NotifyData {
  readonly size: number
  readonly window: number
  readonly id: number
  readonly flags: number
  readonly message: number
  readonly icon: number
  readonly tip: string
  readonly notice: string
  readonly version: number
  readonly noticeTitle: string
  readonly noticeFlags: number
  readonly noticeIcon: number
}

const functions = lazy(koffi => {
  koffi.struct('NOTIFYICONDATAW', {
    size: 'uint32',
    window: 'intptr',
    id: 'uint32',
    flags: 'uint32',
    message: 'uint32',
    icon: 'intptr',
    tip: koffi.array('char16', 128),
    state: 'uint32',
    stateMask: 'uint32',
    notice: koffi.array('char16', 256),
    version: 'uint32',
    noticeTitle: koffi.array('char16', 64),
    noticeFlags: 'uint32',
    guid: koffi.array('uint8', 16),
    noticeIcon: 'intptr',
  })
  const library = koffi.load('user32.dll')
  const notifyIcon: (request: number, data: Partial<NotifyData>) => boolean = koffi
    .load('shell32.dll')
    .func('bool __stdcall Shell_NotifyIconW(uint32 request, NOTIFYICONDATAW *data)')
  const registerMessage: (name: string) => number = library.func(
    'uint32 __stdcall RegisterWindowMessageW(str16 name)',
  )
  const createMenu: () => number = library.func('intptr __stdcall CreatePopupMenu()')
  const destroyMenu: (menu: number) => boolean = library.func('bool __stdcall DestroyMenu(intptr menu)')
  const appendMenu: (menu: number, flags: number, id: number, text: string | null) => boolean = library.func(
    'bool __stdcall AppendMenuW(intptr menu, uint32 flags, intptr id, str16 text)',
  )
  const trackMenu: (menu: number, flags: number, x: number, y: number, window: number, area: null) => number =
    library.func(
      'int __stdcall TrackPopupMenuEx(intptr menu, uint32 flags, int x, int y, intptr window, void *area)',
    )
  const pointer: (place: Int32Array) => boolean = library.func('bool __stdcall GetCursorPos(void *place)')
  const dataSize = koffi.sizeof('NOTIFYICONDATAW')
  return { notifyIcon, dataSize, registerMessage, createMenu, destroyMenu, appendMenu, trackMenu, pointer }
})
