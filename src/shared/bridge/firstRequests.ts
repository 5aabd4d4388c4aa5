import { BOXES } from './drafts.ts'
import type { BRIDGE_METHODS } from './methods.ts'

/** The page keeps no more finished tasks than the newest of so many, and the latest of each recent conversation. */
export const TASK_LIMIT = 300
/** As many conversations are listed as recent, however many messages or runs of a schedule came since. */
export const RECENT_CONVERSATIONS = 40

/** What the page asks for as soon as it runs. */
export const FIRST_REQUESTS: readonly {
  readonly method: keyof typeof BRIDGE_METHODS
  readonly args: readonly unknown[]
}[] = [
  { method: 'getAppState', args: [] },
  { method: 'getAppInfo', args: [] },
  { method: 'listTasks', args: [{ limit: TASK_LIMIT }] },
  { method: 'listPendingApprovals', args: [] },
  { method: 'listOpenQuestions', args: [] },
  { method: 'providerStatuses', args: [] },
  { method: 'getSettings', args: [] },
  { method: 'getApiKeyStatus', args: [] },
  { method: 'getAccountStatus', args: [] },
  { method: 'getAiStatus', args: [] },
  { method: 'getNodeStatus', args: [] },
  { method: 'getUpdateStatus', args: [] },
  { method: 'listDrafts', args: [BOXES] },
]
