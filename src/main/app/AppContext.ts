import type { AppWindow, Platform } from '@velmora/platform'
import type { AppEvent } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'
import type { Services } from '../services/createServices.ts'
import type { SettingsService } from '../settings.ts'

/** What the application offers to its services and to their methods for the page. */
export interface AppContext {
  readonly platform: Platform
  readonly services: Services
  readonly settings: SettingsService
  readonly mainWindow: () => AppWindow | undefined
  /** Tells the page of a change. */
  readonly send: (event: AppEvent) => void
  /** Shows the page at a place, in front of the user. */
  readonly open: (target: Route) => void
  /** Brings tray and taskbar up to date. */
  readonly statusChanged: () => void
}
