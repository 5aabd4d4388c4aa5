import { join } from 'node:path'
import { isWindows, sessionEnv } from '@velmora/ground'
import { findApplication } from './application.ts'
import { Browser } from './browser/Browser.ts'
import { browserEnv } from './browser/browserEnv.ts'
import { findBrowser, passOver } from './browser/findBrowser.ts'
import { copyText } from './copyText.ts'
import { createHost } from './createHost.ts'
import { createDialogs } from './dialogs/createDialogs.ts'
import type { Host, Platform, WindowOptions } from './platform.ts'
import { createSystemServices } from './system/createSystemServices.ts'
import { createDisplay } from './system/display.ts'
import { leaveConsole } from './win32/leaveConsole.ts'
import { seeRealPixels } from './win32/pixels.ts'
import { WinWindows } from './win32/WinWindows.ts'
import { BrowserWindow } from './windows/BrowserWindow.ts'
import { ChannelHub } from './windows/ChannelHub.ts'
import { InterfaceHome } from './windows/InterfaceHome.ts'
import { StripWindow } from './windows/StripWindow.ts'
import { SystemTheme } from './windows/SystemTheme.ts'
import { WindowOpener } from './windows/WindowOpener.ts'
import { XWindows } from './windows/XWindows.ts'

/**
 * This system's windows and services. Nothing starts before it is used.
 *
 * Where to read on: `Browser` runs the browser that shows every window, `BrowserWindow` is one of them, `BrowserPage`
 * its page, and `ChannelHub` takes what pages send. `createSystemServices` has what the desktop offers besides windows.
 * What only Windows needs is in `win32`.
 */
export function createPlatform(env: NodeJS.ProcessEnv = process.env): Platform {
  if (isWindows()) {
    seeRealPixels()
    leaveConsole()
  }
  const application = findApplication()
  let report = (problem: string): void => console.warn(`velmora: ${problem}`)
  const warn = (problem: string): void => report(problem)
  const outside = sessionEnv(env)
  const browser = new Browser({
    program: () => findBrowser(env),
    passOver: program => passOver(program, env),
    profile: () => join(host.dataDir(), 'window-profile'),
    // A checkout may load its interface from a development server.
    reachableHosts: application.installed ? [] : ['localhost', '127.0.0.1'],
    env: browserEnv(outside),
  })
  const host = createHost({ application, browser, env })
  const display = createDisplay(process.platform === 'linux' ? env.DISPLAY : undefined, warn)
  // What starts at login, and from the taskbar.
  const command = [host.program, ...process.argv.slice(1, 2)]
  const opener = new WindowOpener(
    browser,
    isWindows() ? new WinWindows({ browser: () => browser.process(), command }) : new XWindows(display),
  )
  const home = new InterfaceHome()
  const channels = new ChannelHub()
  const theme = new SystemTheme()
  let icon: WindowOptions['icon']
  const system = createSystemServices({
    command,
    settings: () => startSettings(host, env),
    display,
    warn,
    env: outside,
  })

  return {
    ...system,
    host,
    reportTo(next) {
      report = next
    },
    scheme: home,
    guard: rules => home.guard(rules),
    createWindow(options) {
      icon ??= options.icon
      const Kind = options.frame === 'none' ? StripWindow : BrowserWindow
      return new Kind(options, { opener, home, channels, theme })
    },
    channels,
    theme,
    dialogs: createDialogs({ opener, theme, icon: () => icon }, system.notices),
    clipboard: { writeText: text => copyText(text, { opener, theme }) },
  }
}

/**
 * What a start at login has to be told to be the one that runs now: with another data folder it would be a second
 * Velmora beside it.
 */
function startSettings(host: Host, { VELMORA_BROWSER }: NodeJS.ProcessEnv): Readonly<Record<string, string>> {
  const dataDir = host.dataDir()
  return {
    ...(dataDir !== host.defaultDataDir() && { VELMORA_USER_DATA: dataDir }),
    ...(VELMORA_BROWSER && { VELMORA_BROWSER }),
  }
}
