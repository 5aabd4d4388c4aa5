import { homedir } from 'node:os'
import { join } from 'node:path'
import { isWindows } from '@velmora/ground'
import { createMacServices } from '../mac/createMacServices.ts'
import type { Platform } from '../platform.ts'
import { createWindowsServices } from '../win32/createWindowsServices.ts'
import { createBus } from './bus.ts'
import { createDesktop } from './desktop.ts'
import type { Display } from './display.ts'
import { createHotkey } from './hotkey.ts'
import { keyringOf } from './keyring.ts'
import { createLoginItem, noLoginItem } from './loginItem.ts'
import { createNotices } from './notices.ts'
import { createPower } from './power.ts'
import { readScreens } from './screens.ts'
import { createTrayFacility } from './tray.ts'
import { createVault } from './vault.ts'

type SystemServices = Pick<
  Platform,
  'tray' | 'notices' | 'hotkey' | 'vault' | 'power' | 'screens' | 'login' | 'desktop' | 'fetchIn'
>

interface Options {
  /** What starts at login: a program and its first arguments. */
  readonly command: readonly string[]
  /** The environment variables that it needs then, read when it is entered. */
  readonly settings: () => Readonly<Record<string, string>>
  readonly display: Display
  readonly warn: (text: string) => void
  readonly env: NodeJS.ProcessEnv
}

/**
 * What the desktop offers besides windows. macOS has neither Linux's message buses nor an X11 display, so what
 * `createMacServices` doesn't have says there that it is not supported.
 */
export function createSystemServices(options: Options): SystemServices {
  const { command, settings, display, warn, env } = options
  const linux = process.platform === 'linux'
  const runtime = env.XDG_RUNTIME_DIR
  const sessionAddress = env.DBUS_SESSION_BUS_ADDRESS ?? (runtime && `unix:path=${runtime}/bus`)
  const systemAddress = env.DBUS_SYSTEM_BUS_ADDRESS ?? 'unix:path=/run/dbus/system_bus_socket'
  const sessionBus = createBus('session', linux ? sessionAddress : undefined, warn)
  const systemBus = createBus('system', linux ? systemAddress : undefined, warn)
  const autostart = join(env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart')

  return {
    tray: createTrayFacility(sessionBus, once(warn)),
    notices: createNotices(sessionBus, runtime, once(warn)),
    hotkey: createHotkey(env.WAYLAND_DISPLAY ? null : display),
    vault: createVault(keyringOf(sessionBus), once(warn)),
    power: createPower({
      sessionBus,
      systemBus,
      display,
      sessionId: env.XDG_SESSION_ID,
      warn: once(warn),
    }),
    screens: () => readScreens(display).catch(() => []),
    login: linux ? createLoginItem({ command, settings, folder: autostart }) : noLoginItem,
    desktop: createDesktop(sessionBus, env),
    // Node keeps neither cookies nor a cache, so no two sessions see anything of each other.
    fetchIn: (_session, url, init) => fetch(url, init),
    ...(isWindows() && createWindowsServices({ command, settings, warn: once(warn) })),
    ...(process.platform === 'darwin' && createMacServices({ command, settings, warn: once(warn) })),
  }
}

/** A service that is missing is worth one line in the log, not one at every use. */
function once(warn: (text: string) => void): (text: string) => void {
  let said = false
  return text => {
    if (!said) warn(text)
    said = true
  }
}
