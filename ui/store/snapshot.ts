import type { ProviderStatus } from '@velmora/core/types'
import type {
  AccountStatus,
  AiStatus,
  ApiKeyStatus,
  AppInfo,
  ApprovalView,
  NodeStatus,
  OpenQuestion,
  SettingsView,
  TaskView,
  UpdateStatus,
} from '../../src/shared/bridge/index.ts'

/** Everything the page knows of the main process. Never changed: each change publishes a new record. */
export interface AppSnapshot {
  /** The start-up load has completed. */
  readonly ready: boolean
  readonly loadError: string | null
  readonly info: AppInfo | null
  /** Top-level tasks, newest first: the latest 300, and all that haven't ended. */
  readonly tasks: readonly TaskView[]
  /** Pending approvals, oldest request first. */
  readonly approvals: readonly ApprovalView[]
  readonly questions: readonly OpenQuestion[]
  readonly providers: readonly ProviderStatus[]
  readonly settings: SettingsView | null
  readonly apiKey: ApiKeyStatus | null
  readonly account: AccountStatus | null
  readonly ai: AiStatus | null
  readonly node: NodeStatus | null
  readonly updates: UpdateStatus | null
  readonly automationEnabled: boolean
  /** The task that holds the mouse and keyboard. */
  readonly foregroundOwnerId: string | null
  /** How much of its request a model on this computer has read, from 0 to 1, by the id of the task that waits for it. */
  readonly reading: Readonly<Record<string, number>>
  readonly engineReady: boolean
  readonly replayingWelcome: boolean
}

export const INITIAL_SNAPSHOT: AppSnapshot = {
  ready: false,
  loadError: null,
  info: null,
  tasks: [],
  approvals: [],
  questions: [],
  providers: [],
  settings: null,
  apiKey: null,
  account: null,
  ai: null,
  node: null,
  updates: null,
  automationEnabled: true,
  foregroundOwnerId: null,
  reading: {},
  engineReady: false,
  replayingWelcome: false,
}
