import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { type Bus, createBus } from './bus.ts'
import { createNotices } from './notices.ts'

let desktop: Desktop
let bus: Bus
beforeAll(async () => {
  desktop = await startDesktop()
  bus = createBus('session', desktop.env.DBUS_SESSION_BUS_ADDRESS, () => undefined)
})
afterAll(async () => {
  await bus.close()
  await desktop.stop()
})

test('shows a notification, and hears the click on it', async () => {
  desktop.run('/usr/lib/notification-daemon/notification-daemon')
  const connection = await bus.connect()
  await new Promise<void>(resolve =>
    connection?.follow('org.freedesktop.Notifications', present => present && resolve()),
  )
  const notices = createNotices(bus, desktop.home, () => undefined)
  expect(await notices.supported()).toBe(true)

  const clicked = new Promise<string>(resolve => {
    const notice = { title: 'Done', body: 'Sorted <b>3</b> files & folders', icon: new Uint8Array() }
    notices.show(notice, { click: () => resolve('clicked'), fail: resolve })
  })
  const xdotool = (...args: string[]) => promisify(execFile)('xdotool', args, { env: desktop.env })
  const found = await xdotool('search', '--sync', '--onlyvisible', '--class', 'notification')
  const popup = found.stdout.split('\n')[0] ?? ''
  await xdotool('mousemove', '--window', popup, '60', '20', 'click', '1')
  expect(await clicked).toBe('clicked')
})
