import type { SwitchName } from '../../../src/shared/switches.ts'
import type { SettingsIndexEntry } from './settingsIndex.ts'

interface SwitchText {
  /** Says where it stands, and leads a search there. */
  readonly found: SettingsIndexEntry
  /** Above the switch. */
  readonly title: string
  readonly description?: string
  /** Beside the switch. */
  readonly hint: string
  /** In place of all that, on a desktop that shows no icon of Velmora. */
  readonly withoutTray: string
  /** Below the switch; `system` is the operating system's name. */
  readonly note?: (system: string) => string
}

/** What the page says about each setting that is on or off. */
export const SWITCH_TEXTS: Readonly<Record<SwitchName, SwitchText>> = {
  keepRunningInBackground: {
    found: {
      label: 'Keep running when the window closes',
      section: 'background',
      anchor: 'closing',
      keywords: 'tray close quit background minimize keep running',
    },
    title: 'Closing the window',
    description: 'Closing is not quitting: Quit is in the tray icon’s menu.',
    hint: 'Closing the window leaves Velmora in the tray, where its status and Stop stay one click away. Off: closing the window quits.',
    withoutTray:
      'This desktop shows no tray icon, so closing the window asks: quit, or keep running in the taskbar. Off: closing the window quits.',
    note: system =>
      `The first time the window closes, ${system} shows a notice that Velmora is still running. If notifications are off for Velmora in ${system === 'Windows' ? 'Windows Settings' : 'its settings'}, that notice cannot appear — Velmora is still there, in the tray next to the clock.`,
  },
  launchAtLogin: {
    found: {
      label: 'Launch at login',
      section: 'background',
      anchor: 'startup',
      keywords: 'startup sign in boot windows start automatically login',
    },
    title: 'Startup',
    hint: 'Starts quietly in the tray when you sign in.',
    withoutTray: 'Starts when you sign in, and shows its window soon after.',
  },
}
