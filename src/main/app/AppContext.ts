import type { Platform } from '@velmora/platform'
import type { Notifier } from '../desktop/notifications.ts'
import type { Services } from '../services/Services.ts'
import type { SettingsService } from '../settings/settings.ts'
import type { AutomationSwitch } from './AutomationSwitch.ts'
import type { MainWindow } from './MainWindow.ts'

/** What the application offers to its services and to their methods for the page. */
export interface AppContext {
  readonly platform: Platform
  readonly services: Services
  readonly settings: SettingsService
  readonly window: MainWindow
  readonly automation: AutomationSwitch
  /** A self-check, which leaves the user's own files alone. */
  readonly smoke: boolean
  readonly notifier: Pick<Notifier, 'show' | 'warn' | 'confirm'>
  /** Another service of the application, core or not; none while its part isn't built. */
  readonly find: <Service extends object>(
    kind: abstract new (...args: never[]) => Service,
  ) => Service | undefined
  /** Ends Velmora in order, pausing what runs, without asking. */
  readonly quit: () => Promise<void>
  /** Brings tray and taskbar up to date. */
  readonly statusChanged: () => void
  /** Tray and indicator show the stop shortcut. */
  readonly shortcutChanged: () => void
}
