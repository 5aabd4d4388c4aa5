import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { type BusConnection, createBus } from './bus.ts'
import { createDisplay } from './display.ts'
import { createPower } from './power.ts'

const LOGIN = 'org.freedesktop.login1'
const USER = '/org/freedesktop/login1/user/_1000'
const SESSION = '/org/freedesktop/login1/session/_37'
const EVENTS = ['lock-screen', 'unlock-screen', 'suspend', 'resume', 'session-end'] as const

let desktop: Desktop
beforeAll(async () => {
  desktop = await startDesktop()
})
afterAll(() => desktop.stop())

test.each(['7', undefined])('follows lock, sleep and end of the session with the id %s', async sessionId => {
  const open = () => createBus('session', desktop.env.DBUS_SESSION_BUS_ADDRESS, () => undefined)
  const [ours, services, stranger] = [open(), open(), open()]
  const login = await startLoginService(await services.connect())
  const forged = await stranger.connect()

  const heard: string[] = []
  const power = createPower({
    sessionBus: ours,
    systemBus: ours,
    display: createDisplay(desktop.display, text => heard.push(text)),
    sessionId,
    warn: text => heard.push(text),
  })
  for (const event of EVENTS) power.on(event, () => heard.push(event))
  await login.sessionAsked

  const manager = (member: string, value: boolean) =>
    login.connection.emit('/org/freedesktop/login1', `${LOGIN}.Manager`, member, 'b', [value])
  const screenSaver = (active: boolean) =>
    login.connection.emit(
      '/org/freedesktop/ScreenSaver',
      'org.freedesktop.ScreenSaver',
      'ActiveChanged',
      'b',
      [active],
    )
  await vi.waitFor(() => {
    login.connection.emit(SESSION, `${LOGIN}.Session`, 'Lock')
    expect(heard).toEqual(['lock-screen'])
  }, PATIENCE)
  // Another program's signal looks the same, and would end Velmora.
  forged?.emit('/org/freedesktop/login1', `${LOGIN}.Manager`, 'PrepareForShutdown', 'b', [true])
  screenSaver(true)
  manager('PrepareForSleep', true)
  manager('PrepareForSleep', false)
  const unlocked = [`${LOGIN}.Session`, { LockedHint: login.connection.variant('b', false) }, []]
  await vi.waitFor(() => {
    login.connection.emit(
      SESSION,
      'org.freedesktop.DBus.Properties',
      'PropertiesChanged',
      'sa{sv}as',
      unlocked,
    )
    expect(heard).toEqual(['lock-screen', 'suspend', 'resume', 'unlock-screen'])
  }, PATIENCE)
  manager('PrepareForShutdown', true)
  await vi.waitFor(() => expect(heard.at(-1)).toBe('session-end'), PATIENCE)
  expect(heard).toHaveLength(5)
  for (const bus of [ours, services, stranger]) await bus.close()
})

test('takes a lost display for the end of the session', async () => {
  const other = await startDesktop()
  const display = createDisplay(other.display, () => undefined)
  const noBus = createBus('session', undefined, () => undefined)
  const power = createPower({
    sessionBus: noBus,
    systemBus: noBus,
    display,
    sessionId: undefined,
    warn: () => undefined,
  })
  const ended = new Promise<void>(resolve => power.on('session-end', resolve))
  await display.connect()
  await other.stop()
  await ended
})

/** The system's login service, as far as one session can tell; it also speaks for the screen saver. */
async function startLoginService(
  connection: BusConnection | null,
): Promise<{ connection: BusConnection; sessionAsked: Promise<unknown> }> {
  if (!connection) throw new Error('The private desktop has no message bus.')
  const sessionAsked = new Promise(resolve => {
    connection.serve('/org/freedesktop/login1', `${LOGIN}.Manager`, {
      properties: {},
      methods: {
        GetSession: {
          takes: 's',
          gives: 'o',
          run: id => {
            resolve(id)
            return SESSION
          },
        },
        GetUser: { takes: 'u', gives: 'o', run: () => USER },
      },
    })
    const display = (): unknown => {
      resolve('')
      return ['7', SESSION]
    }
    connection.serve(USER, `${LOGIN}.User`, {
      properties: { Display: { type: '(so)', read: display } },
      methods: {},
    })
  })
  await connection.own(LOGIN)
  await connection.own('org.freedesktop.ScreenSaver')
  return { connection, sessionAsked }
}
