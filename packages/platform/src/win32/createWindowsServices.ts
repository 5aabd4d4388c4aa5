import type { Platform } from '../platform.ts'
import type { LoginOptions } from '../system/loginItem.ts'
import { createHotkey } from './hotkey.ts'
import { createLoginItem } from './loginItem.ts'
import { MessageWindow } from './MessageWindow.ts'
import { createNotices } from './notices.ts'
import { createPower } from './power.ts'
import { readScreens } from './screens.ts'
import { createTrayFacility } from './tray.ts'
import { vault } from './vault.ts'

interface Options extends Pick<LoginOptions, 'command' | 'settings'> {
  readonly warn: (text: string) => void
}

/** What Windows offers besides windows. */
export function createWindowsServices({
  command,
  settings,
  warn,
}: Options): Pick<Platform, 'tray' | 'notices' | 'hotkey' | 'vault' | 'power' | 'screens' | 'login'> {
  const messages = new MessageWindow(warn)
  return {
    tray: createTrayFacility(messages),
    notices: createNotices(messages),
    hotkey: createHotkey(messages),
    vault,
    power: createPower(messages),
    screens: async () => readScreens(),
    login: createLoginItem({ command, settings }),
  }
}
