import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { type Bus, type BusConnection, createBus } from './bus.ts'
import { createTrayFacility } from './tray.ts'

let desktop: Desktop
let ours: Bus
let panels: Bus
beforeAll(async () => {
  desktop = await startDesktop()
  ours = busOf(desktop)
  panels = busOf(desktop)
})
afterAll(async () => {
  await ours.close()
  await panels.close()
  await desktop.stop()
})

const busOf = ({ env }: Desktop): Bus => createBus('session', env.DBUS_SESSION_BUS_ADDRESS, () => undefined)

test('shows its icon and menu in a tray that starts later, and follows its end', async () => {
  const facility = createTrayFacility(ours, () => undefined)
  const tray = facility.create()
  const stop = vi.fn()
  const open = vi.fn()
  tray.setIcon([{ size: 1, rgba: Uint8Array.of(1, 2, 3, 4) }])
  tray.setTip('Velmora — Running 1')
  tray.onClick(open)
  tray.setMenu([
    { label: 'Running 1', enabled: false },
    'line',
    { label: 'Stop all_automation', keys: 'Control+Alt+Escape', run: stop },
  ])
  expect(facility.supported()).toBe(false)

  const panel = await startPanel(panels)
  const item = {
    name: await panel.registered,
    path: '/StatusNotifierItem',
    interface: 'org.kde.StatusNotifierItem',
  }
  await vi.waitFor(() => expect(facility.supported()).toBe(true), PATIENCE)
  expect(await panel.connection.property(item, 'IconPixmap')).toEqual([[1, 1, Buffer.of(4, 1, 2, 3)]])
  expect(await panel.connection.property(item, 'ToolTip')).toEqual(['', [], 'Velmora — Running 1', ''])
  await panel.connection.call(item, 'Activate', 'ii', [0, 0])
  expect(open).toHaveBeenCalledOnce()

  const menu = { ...item, path: '/MenuBar', interface: 'com.canonical.dbusmenu' }
  expect(await panel.connection.property(item, 'Menu')).toBe(menu.path)
  const [, layout] = await panel.connection.call(menu, 'GetLayout', 'iias', [0, -1, []])
  const entries = entriesOf(layout)
  expect(entries.map(([, properties]) => properties)).toEqual([
    { label: 'Running 1', enabled: false },
    { type: 'separator' },
    { label: 'Stop all__automation', enabled: true, shortcut: [['Control', 'Alt', 'Escape']] },
  ])

  // The menu changes while the user's click is on its way.
  tray.setMenu([
    { label: 'Open', run: open },
    { label: 'Stop all_automation', run: stop },
  ])
  const nothing = panel.connection.variant('s', '')
  await panel.connection.call(menu, 'Event', 'isvu', [entries[2]?.[0], 'clicked', nothing, 0])
  expect(stop).toHaveBeenCalledOnce()
  expect(open).toHaveBeenCalledOnce()

  panel.connection.disown('org.kde.StatusNotifierWatcher')
  await vi.waitFor(() => expect(facility.supported()).toBe(false), PATIENCE)
  tray.destroy()
  await expect(panel.connection.property(item, 'Title')).rejects.toThrow()
})

test('there is no tray any more when the message bus has gone', async () => {
  const other = await startDesktop()
  const [mine, theirs] = [busOf(other), busOf(other)]
  const facility = createTrayFacility(mine, () => undefined)
  facility.create()
  await startPanel(theirs)
  await vi.waitFor(() => expect(facility.supported()).toBe(true), PATIENCE)
  await other.stop()
  await vi.waitFor(() => expect(facility.supported()).toBe(false), PATIENCE)
  expect(await mine.connect()).toBeNull()
})

/** A desktop's tray, as far as icons can tell. */
async function startPanel(bus: Bus): Promise<{ connection: BusConnection; registered: Promise<string> }> {
  const connection = await bus.connect()
  if (!connection) throw new Error('The private desktop has no message bus.')
  const registered = new Promise<string>(resolve => {
    connection.serve('/StatusNotifierWatcher', 'org.kde.StatusNotifierWatcher', {
      properties: { IsStatusNotifierHostRegistered: { type: 'b', read: () => true } },
      methods: { RegisterStatusNotifierItem: { takes: 's', run: name => resolve(String(name)) } },
    })
  })
  await connection.own('org.kde.StatusNotifierWatcher')
  return { connection, registered }
}

function entriesOf(layout: unknown): [id: number, properties: Record<string, unknown>][] {
  const [, , children] = layout as [number, object, { value: [number, Record<string, { value: unknown }>] }[]]
  return children.map(({ value: [id, properties] }) => [
    id,
    Object.fromEntries(Object.entries(properties).map(([name, { value }]) => [name, value])),
  ])
}
