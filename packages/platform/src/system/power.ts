import { messageOf } from '@velmora/ground'
import { EventListeners } from '../EventListeners.ts'
import type { Power, PowerEvent } from '../platform.ts'
import { type Bus, type BusConnection, type BusObject, insideVariant } from './bus.ts'
import type { Display } from './display.ts'

const LOGIN = 'org.freedesktop.login1'
const MANAGER: BusObject = { name: LOGIN, path: '/org/freedesktop/login1', interface: `${LOGIN}.Manager` }
const SCREEN_SAVER: BusObject = {
  name: 'org.freedesktop.ScreenSaver',
  path: '/org/freedesktop/ScreenSaver',
  interface: 'org.freedesktop.ScreenSaver',
}

interface Collaborators {
  readonly sessionBus: Bus
  readonly systemBus: Bus
  readonly display: Pick<Display, 'lost'>
  /** The id of the login session, when the environment tells it. */
  readonly sessionId: string | undefined
  readonly warn: (text: string) => void
}

/** Lock, sleep and end of the login session, followed from the first listener on. */
export function createPower({ sessionBus, systemBus, display, sessionId, warn }: Collaborators): Power {
  const listeners = new EventListeners<Record<PowerEvent, undefined>>()
  let following = false
  let locked = false

  const tell = (event: PowerEvent): void => listeners.emit(event, undefined)
  /** Several services report the same lock. */
  const lock = (now: boolean): void => {
    if (now === locked) return
    locked = now
    tell(now ? 'lock-screen' : 'unlock-screen')
  }

  const followSystem = async (): Promise<void> => {
    const system = await systemBus.connect()
    if (!system) return
    await system.listen(MANAGER, 'PrepareForSleep', starts => tell(starts ? 'suspend' : 'resume'))
    await system.listen(MANAGER, 'PrepareForShutdown', starts => starts && tell('session-end'))
    const session = { ...MANAGER, path: await sessionPath(system, sessionId), interface: `${LOGIN}.Session` }
    await system.listen(session, 'Lock', () => lock(true))
    await system.listen(session, 'Unlock', () => lock(false))
    const properties = { ...session, interface: 'org.freedesktop.DBus.Properties' }
    await system.listen(properties, 'PropertiesChanged', (_interface, changed) => {
      if (typeof changed === 'object' && changed && 'LockedHint' in changed)
        lock(insideVariant(changed.LockedHint) === true)
    })
  }

  const followScreenSaver = async (): Promise<void> => {
    const session = await sessionBus.connect()
    await session?.listen(SCREEN_SAVER, 'ActiveChanged', active => lock(active === true))
  }

  const follow = (): void => {
    following = true
    void display.lost.then(() => tell('session-end'))
    for (const work of [followSystem(), followScreenSaver()])
      work.catch(error =>
        warn(`not every lock and sleep of the computer will be noticed: ${messageOf(error)}`),
      )
  }

  return {
    on(event, listener) {
      const off = listeners.on(event, listener)
      if (!following) follow()
      return off
    },
  }
}

/** Desktops that start programs as services of the user tell them no session; then it is the one with the screen. */
async function sessionPath(system: BusConnection, id: string | undefined): Promise<string> {
  const [path] = id ? await system.call(MANAGER, 'GetSession', 's', [id]) : await graphicalSession(system)
  if (typeof path !== 'string') throw new Error('the login session is not known')
  return path
}

async function graphicalSession(system: BusConnection): Promise<readonly unknown[]> {
  const [user] = await system.call(MANAGER, 'GetUser', 'u', [process.getuid?.()])
  const session = await system.property(
    { ...MANAGER, path: String(user), interface: `${LOGIN}.User` },
    'Display',
  )
  return Array.isArray(session) ? session.slice(1) : []
}
