import type { ProviderStatus, ToolCategory } from '@velmora/core/types'
import type { Route } from '../route.ts'

export interface AppInfo {
  readonly version: string
  readonly shellVersion: string
  readonly platform: string
  readonly hostname: string
  readonly packaged: boolean
}

export interface AppState {
  readonly automationEnabled: boolean
  readonly foregroundOwnerId: string | null
  readonly engineReady: boolean
  /** A place the page was asked to show while it did not listen; handed over once. */
  readonly pendingNavigation: Route | null
}

export interface ToolView {
  readonly name: string
  readonly title: string
  readonly category: ToolCategory
  /** The category's label. */
  readonly group: string
}

export interface ApplicationMethods {
  getAppInfo(): Promise<AppInfo>
  /** Reading it also marks the page as listening for navigation. */
  getAppState(): Promise<AppState>
  /** Opens a web address in the user's own browser. */
  openWebPage(address: string): Promise<void>
  providerStatuses(): Promise<readonly ProviderStatus[]>
  listTools(): Promise<readonly ToolView[]>
}
