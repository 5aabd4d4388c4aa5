import { type BusConnection, createBus } from '../../packages/platform/src/system/bus.ts'
import type { Desktop } from './desktop.ts'

const NOTICES = 'org.freedesktop.Notifications'
const NOTICES_PATH = '/org/freedesktop/Notifications'
const TRAY = 'org.kde.StatusNotifierWatcher'

export interface Notification {
  readonly title: string
  readonly body: string
  /** As if the user had clicked on it. */
  click(): void
}

/** What a desktop offers to its programs besides windows: notifications and a tray, both to be read by tests. */
export interface Shell {
  /** Everything that was announced, oldest first. */
  readonly notifications: readonly Notification[]
  /** What the program in the tray says when the pointer rests on it. */
  trayTip(): Promise<string>
  /** Chooses an entry of that program's menu. */
  pressInTray(label: string): Promise<void>
  stop(): Promise<void>
}

type MenuLayout = readonly [
  id: number,
  properties: object,
  entries: readonly {
    readonly value: readonly [id: number, { readonly label?: { readonly value: string } }]
  }[],
]

export async function startShell({ env }: Desktop): Promise<Shell> {
  const bus = createBus('session', env.DBUS_SESSION_BUS_ADDRESS, () => {})
  const connection = await bus.connect()
  if (!connection) throw new Error('The private desktop has no message bus.')
  const notifications: Notification[] = []
  serveNotices(connection, notifications)
  const item = serveTray(connection)
  await Promise.all([connection.own(NOTICES), connection.own(TRAY)])
  return {
    notifications,
    async trayTip() {
      const of = { name: await item, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' }
      const tip = await connection.property(of, 'ToolTip')
      return Array.isArray(tip) ? String(tip[2]) : ''
    },
    async pressInTray(label) {
      const menu = { name: await item, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
      const [, layout] = await connection.call(menu, 'GetLayout', 'iias', [0, -1, []])
      const [, , entries] = layout as MenuLayout
      const entry = entries.find(({ value: [, { label: shown }] }) => shown?.value === label)
      if (!entry) throw new Error(`The tray's menu has no "${label}".`)
      const nothing = connection.variant('s', '')
      await connection.call(menu, 'Event', 'isvu', [entry.value[0], 'clicked', nothing, 0])
    },
    stop: () => bus.close(),
  }
}

function serveNotices(connection: BusConnection, notifications: Notification[]): void {
  connection.serve(NOTICES_PATH, NOTICES, {
    properties: {},
    methods: {
      GetCapabilities: { gives: 'as', run: () => ['actions', 'body'] },
      Notify: {
        takes: 'susssasa{sv}i',
        gives: 'u',
        run(_program, _replaces, _icon, title, body) {
          const id = notifications.length + 1
          const click = () => connection.emit(NOTICES_PATH, NOTICES, 'ActionInvoked', 'us', [id, 'default'])
          notifications.push({ title: String(title), body: String(body), click })
          return id
        },
      },
    },
  })
}

/** Resolves with the first program that puts an icon into the tray. */
function serveTray(connection: BusConnection): Promise<string> {
  return new Promise(resolve => {
    connection.serve('/StatusNotifierWatcher', TRAY, {
      properties: { IsStatusNotifierHostRegistered: { type: 'b', read: () => true } },
      methods: { RegisterStatusNotifierItem: { takes: 's', run: name => resolve(String(name)) } },
    })
  })
}
