import { createHash } from 'node:crypto'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { messageOf } from '@velmora/ground'
import type { Notices } from '../platform.ts'
import type { Bus, BusConnection, BusObject } from './bus.ts'

type Notice = Parameters<Notices['show']>[0]
type Listeners = Parameters<Notices['show']>[1]

const SERVER: BusObject = {
  name: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** The action that a click on the notification itself stands for. */
const CLICK = 'default'
/** Some servers never say that a notification has gone. */
const MAX_CLICKABLE = 20

/** Notifications of the desktop's own server. The folder, private to the user, is where the server finds the icon. */
export function createNotices(
  bus: Bus,
  iconFolder: string | undefined,
  warn: (text: string) => void,
): Notices {
  const shown = new Map<unknown, Listeners>()
  let listening: Promise<unknown> | null = null

  const listen = (connection: BusConnection): Promise<unknown> =>
    Promise.all([
      connection.listen(SERVER, 'ActionInvoked', (id, action) => {
        if (action === CLICK) shown.get(id)?.click()
      }),
      connection.listen(SERVER, 'NotificationClosed', id => shown.delete(id)),
    ])

  const present = async (notice: Notice, on: Listeners): Promise<void> => {
    const connection = await bus.connect()
    if (!connection) throw new Error('there is no message bus')
    listening ??= listen(connection)
    await listening
    const abilities = await abilitiesOf(connection)
    const icon = iconFolder && notice.icon.length > 0 && (await saveIcon(iconFolder, notice.icon))
    const [id] = await connection.call(SERVER, 'Notify', 'susssasa{sv}i', [
      'Velmora',
      0,
      '',
      notice.title,
      abilities.includes('body-markup') ? escapeMarkup(notice.body) : notice.body,
      abilities.includes('actions') ? [CLICK, 'Open'] : [],
      icon ? { 'image-path': connection.variant('s', icon) } : {},
      -1,
    ])
    shown.set(id, on)
    const [oldest] = shown.keys()
    if (shown.size > MAX_CLICKABLE) shown.delete(oldest)
  }

  return {
    async supported() {
      const connection = await bus.connect()
      if (!connection) return false
      try {
        await abilitiesOf(connection)
        return true
      } catch (error) {
        warn(`notifications are not available: ${messageOf(error)}`)
        return false
      }
    },
    show(notice, on) {
      present(notice, on).catch(error => on.fail(messageOf(error)))
    },
  }
}

async function abilitiesOf(connection: BusConnection): Promise<readonly unknown[]> {
  const [abilities] = await connection.call(SERVER, 'GetCapabilities')
  return Array.isArray(abilities) ? abilities : []
}

async function saveIcon(folder: string, png: Uint8Array): Promise<string | null> {
  const name = createHash('sha256').update(png).digest('hex').slice(0, 16)
  const file = join(folder, `velmora-${name}.png`)
  return writeFile(file, png).then(
    () => pathToFileURL(file).href,
    () => null,
  )
}

function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}
