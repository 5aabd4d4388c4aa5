import type { Platform } from '@velmora/platform'
import type { Services } from '../services/createServices.ts'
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
  /** Brings tray and taskbar up to date. */
  readonly statusChanged: () => void
  /** Tray and indicator show the stop shortcut. */
  readonly shortcutChanged: () => void
}
