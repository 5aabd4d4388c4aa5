import type { Variant } from '@particle/dbus-next'
import type { Off, TrayItem } from '../platform.ts'
import { parseAccelerator } from './accelerator.ts'
import type { BusConnection } from './bus.ts'

export const MENU_PATH = '/MenuBar'
const MENU = 'com.canonical.dbusmenu'
const ROOT = 0
const CALLS_FROM = 1000

type Entry = Exclude<TrayItem, 'line'>

/** The menu of the tray icon, which the desktop's tray reads from here, draws and reports clicks on. */
export class TrayMenu {
  #items: readonly (readonly [id: number, item: TrayItem])[] = []
  #revision = 0
  /** A click on its way while the menu changes must still mean the entry that the user saw. */
  readonly #ids = new Map<string, number>()
  #served: BusConnection | null = null

  set(items: readonly TrayItem[]): void {
    this.#items = items.map((item, place) => [this.#idOf(item, place), item])
    this.#revision += 1
    this.#served?.emit(MENU_PATH, MENU, 'LayoutUpdated', 'ui', [this.#revision, ROOT])
  }

  serve(connection: BusConnection): Off {
    this.#served = connection
    const off = connection.serve(MENU_PATH, MENU, {
      properties: {
        Version: { type: 'u', read: () => 3 },
        Status: { type: 's', read: () => 'normal' },
        TextDirection: { type: 's', read: () => 'ltr' },
        IconThemePath: { type: 'as', read: () => [] },
      },
      methods: {
        GetLayout: {
          takes: 'iias',
          gives: 'u(ia{sv}av)',
          run: parent => [this.#revision, this.#layout(connection, parent)],
        },
        GetGroupProperties: {
          takes: 'aias',
          gives: 'a(ia{sv})',
          run: ids => this.#properties(connection, Array.isArray(ids) ? ids : []),
        },
        GetProperty: {
          takes: 'is',
          gives: 'v',
          run: (id, name) => this.#properties(connection, [id])[0]?.[1][String(name)],
        },
        Event: { takes: 'isvu', run: (id, event) => this.#react(id, event) },
        EventGroup: {
          takes: 'a(isvu)',
          gives: 'ai',
          run: events => {
            if (Array.isArray(events)) for (const [id, event] of events) this.#react(id, event)
            return []
          },
        },
        AboutToShow: { takes: 'i', gives: 'b', run: () => false },
        AboutToShowGroup: { takes: 'ai', gives: 'aiai', run: () => [[], []] },
      },
    })
    return () => {
      this.#served = null
      off()
    }
  }

  #layout(connection: BusConnection, parent: unknown) {
    if (parent !== ROOT) return [parent, {}, []]
    const children = this.#properties(connection, []).map(([id, properties]) =>
      connection.variant('(ia{sv}av)', [id, properties, []]),
    )
    return [ROOT, rootProperties(connection), children]
  }

  /** Of the named entries, or of all when none is named. */
  #properties(connection: BusConnection, ids: readonly unknown[]) {
    const wanted = this.#items.filter(([id]) => ids.length === 0 || ids.includes(id))
    const found = wanted.map(([id, item]) => [id, propertiesOf(connection, item)] as const)
    return ids.includes(ROOT) ? [[ROOT, rootProperties(connection)] as const, ...found] : found
  }

  #react(id: unknown, event: unknown): void {
    const item = this.#items.find(([known]) => known === id)?.[1]
    if (event === 'clicked' && item && item !== 'line') item.run?.()
  }

  #idOf(item: TrayItem, place: number): number {
    if (item === 'line' || !item.run) return place + 1
    const id = this.#ids.get(item.label) ?? CALLS_FROM + this.#ids.size
    this.#ids.set(item.label, id)
    return id
  }
}

function rootProperties(connection: BusConnection): Record<string, Variant> {
  return { 'children-display': connection.variant('s', 'submenu') }
}

function propertiesOf(connection: BusConnection, item: TrayItem): Record<string, Variant> {
  if (item === 'line') return { type: connection.variant('s', 'separator') }
  return {
    // An underscore marks the letter to press.
    label: connection.variant('s', item.label.replaceAll('_', '__')),
    enabled: connection.variant('b', item.enabled ?? true),
    ...shortcutOf(connection, item),
  }
}

function shortcutOf(connection: BusConnection, { keys }: Entry): Record<string, Variant> {
  const accelerator = keys === undefined ? null : parseAccelerator(keys)
  if (!accelerator) return {}
  return { shortcut: connection.variant('aas', [[...accelerator.modifiers, accelerator.key]]) }
}
