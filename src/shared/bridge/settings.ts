import type { Effort, Grants } from '@velmora/core/types'
import type { Switches } from '../switches.ts'
import type { PageAutonomy } from './tasks.ts'

export type NotificationChoice = 'all' | 'approvals_and_failures' | 'none'

export interface ShortcutStatus {
  readonly accelerator: string
  readonly registered: boolean
  readonly error: string | null
}

export interface SettingsView extends Switches {
  readonly defaultAutonomy: PageAutonomy
  readonly taskBudgetUsd: number
  readonly operatorDailyBudgetUsd: number
  readonly globalDailyBudgetUsd: number
  readonly spentTodayUsd: number
  readonly model: string
  readonly effort: Effort
  readonly notifications: NotificationChoice
  readonly stopShortcut: ShortcutStatus
  readonly automationEnabled: boolean
  /** Whether the desktop shows Velmora's icon beside its clock now. */
  readonly hasTray: boolean
  readonly onboardingCompleted: boolean
  readonly backgroundNoticeMissed: boolean
  /** Where the damaged database lies that the present one was rescued from, until the user has read of it. */
  readonly damagedDatabase: { readonly file: string; readonly lost: readonly string[] } | null
}

export interface SettingsPatch extends Partial<Switches> {
  readonly defaultAutonomy?: PageAutonomy
  readonly taskBudgetUsd?: number
  readonly operatorDailyBudgetUsd?: number
  readonly globalDailyBudgetUsd?: number
  readonly effort?: Effort
  readonly notifications?: NotificationChoice
  readonly stopShortcut?: string
  readonly onboardingCompleted?: boolean
  /** The notices can only be dismissed. */
  readonly backgroundNoticeMissed?: false
  readonly damagedDatabase?: null
}

export interface ApiKeyStatus {
  readonly set: boolean
  readonly source: 'stored' | 'environment' | null
  readonly hint: string | null
  readonly storage: { readonly available: boolean; readonly label: string }
  readonly problem: string | null
}

export type KeyCheckFailure =
  'malformed' | 'rejected' | 'forbidden' | 'rate_limited' | 'unavailable' | 'network'

export type KeyCheckResult =
  { readonly ok: true } | { readonly ok: false; readonly reason: KeyCheckFailure; readonly message: string }

export interface OperatorView {
  readonly id: string
  readonly name: string
  readonly purpose: string
  readonly grants: Grants
  readonly model: string
  readonly effort: Effort
}

export interface GrantChange {
  readonly kind: 'apps' | 'directories' | 'domains'
  readonly op: 'add' | 'remove'
  readonly value: string
}

export interface SettingsMethods {
  getSettings(): Promise<SettingsView>
  updateSettings(patch: SettingsPatch): Promise<SettingsView>
  getOperator(): Promise<OperatorView>
  updateOperatorGrants(change: GrantChange): Promise<OperatorView>
  chooseDirectory(): Promise<string | null>
  getApiKeyStatus(): Promise<ApiKeyStatus>
  setApiKey(key: string): Promise<ApiKeyStatus>
  clearApiKey(): Promise<ApiKeyStatus>
  checkApiKey(key: string): Promise<KeyCheckResult>
  openExternal(page: 'anthropic-console-keys'): Promise<void>
}
