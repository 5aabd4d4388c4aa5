import { messageOf } from '@velmora/ground'
import type { Off, PixelImage, Tray, TrayFacility, TrayItem } from '../platform.ts'
import type { Bus, BusObject } from './bus.ts'
import { MENU_PATH, TrayMenu } from './trayMenu.ts'

/** The service that brings icons and trays together. */
const WATCHER: BusObject = {
  name: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const ITEM = 'org.kde.StatusNotifierItem'
const ITEM_PATH = '/StatusNotifierItem'

/** Icons in the desktop's tray. The desktop reads them from the session bus and draws them itself. */
export function createTrayFacility(bus: Bus, warn: (text: string) => void): TrayFacility {
  let hosted = false
  const follow = (now: boolean): void => {
    if (!now) warn('this desktop shows no tray icon')
    hosted = now
  }
  return { supported: () => hosted, create: () => new TrayIcon(bus, follow, warn) }
}

class TrayIcon implements Tray {
  readonly #menu = new TrayMenu()
  #images: readonly PixelImage[] = []
  #tip = ''
  #click = (): void => undefined
  /** Tells the tray to read a part of the icon again. */
  #announce = (_signal: string): void => undefined
  readonly #releases: Off[] = []
  #destroyed = false

  constructor(bus: Bus, onHosted: (hosted: boolean) => void, warn: (text: string) => void) {
    this.#publish(bus, onHosted).catch(error => warn(`the tray icon cannot be shown: ${messageOf(error)}`))
  }

  setIcon(sizes: readonly PixelImage[]): void {
    this.#images = sizes
    this.#announce('NewIcon')
  }

  setTip(text: string): void {
    this.#tip = text
    this.#announce('NewToolTip')
  }

  setMenu(items: readonly TrayItem[]): void {
    this.#menu.set(items)
  }

  onClick(listener: () => void): void {
    this.#click = listener
  }

  destroy(): void {
    this.#destroyed = true
    for (const release of this.#releases.splice(0)) release()
  }

  async #publish(bus: Bus, onHosted: (hosted: boolean) => void): Promise<void> {
    const connection = await bus.connect()
    if (!connection) return
    void connection.lost.then(() => onHosted(false))
    const name = `${ITEM}-${process.pid}-1`
    const ask = async (): Promise<void> => {
      const hosted = await connection.property(WATCHER, 'IsStatusNotifierHostRegistered').catch(() => false)
      onHosted(hosted === true)
    }

    this.#keep(this.#menu.serve(connection))
    this.#keep(
      connection.serve(ITEM_PATH, ITEM, {
        properties: {
          Category: { type: 's', read: () => 'ApplicationStatus' },
          Id: { type: 's', read: () => 'velmora' },
          Title: { type: 's', read: () => 'Velmora' },
          Status: { type: 's', read: () => 'Active' },
          WindowId: { type: 'i', read: () => 0 },
          IconName: { type: 's', read: () => '' },
          IconPixmap: { type: 'a(iiay)', read: () => this.#images.map(pixmapOf) },
          ToolTip: { type: '(sa(iiay)ss)', read: () => ['', [], this.#tip, ''] },
          ItemIsMenu: { type: 'b', read: () => false },
          Menu: { type: 'o', read: () => MENU_PATH },
        },
        methods: {
          Activate: { takes: 'ii', run: () => this.#click() },
          SecondaryActivate: { takes: 'ii', run: () => this.#click() },
          ContextMenu: { takes: 'ii', run: () => undefined },
          Scroll: { takes: 'is', run: () => undefined },
        },
      }),
    )
    this.#announce = signal => connection.emit(ITEM_PATH, ITEM, signal)
    await connection.own(name)
    this.#keep(() => connection.disown(name))
    this.#keep(await connection.listen(WATCHER, 'StatusNotifierHostRegistered', ask))
    this.#keep(await connection.listen(WATCHER, 'StatusNotifierHostUnregistered', ask))
    // A desktop's tray may start after Velmora, and starts anew after a crash.
    const release = await connection.follow(WATCHER.name, present => {
      if (present) connection.call(WATCHER, 'RegisterStatusNotifierItem', 's', [name]).then(ask, ask)
      else onHosted(false)
    })
    this.#keep(release)
  }

  #keep(release: Off): void {
    if (this.#destroyed) release()
    else this.#releases.push(release)
  }
}

/** The tray wants the alpha value first. */
function pixmapOf({ size, rgba }: PixelImage): readonly [number, number, Buffer] {
  const argb = Buffer.alloc(rgba.length)
  for (let at = 0; at < rgba.length; at += 4) {
    argb.set(rgba.subarray(at, at + 3), at + 1)
    argb[at] = rgba[at + 3] ?? 0
  }
  return [size, size, argb]
}
