import { NO_KEY, SIGNED_IN } from './account.ts'
import { VELMORA } from './automation.ts'
import { CodeProject } from './codeProject.ts'
import { CONNECTIONS } from './connections.ts'
import { COUNCIL_OPTIONS, COUNCILS, RUNNING_COUNCIL } from './councils.ts'
import { NODE_OFF, REMOTE_ONLINE, sampleDevices } from './devices.ts'
import { LOADED_AI, PERF } from './models.ts'
import { OPERATOR, RULES } from './permissions.ts'
import { NOT_OBSERVING, QUESTIONS } from './profile.ts'
import {
  minutesAgo,
  PROVIDERS,
  SETTINGS,
  sampleApproval,
  sampleQuestion,
  TASK_PREVIEW,
  TASKS,
} from './samples.ts'
import type { Answers } from './scriptedBridge.ts'
import { INVOICES_DETAIL, taskDetail } from './taskDetails.ts'
import { sampleUpdates } from './updates.ts'

/** A computer in daily use: tasks in every state, one approval and one question open, a local model loaded. */
export function sampleWorld(): Answers {
  return {
    ...new CodeProject().answers,
    getAppState: () => ({
      automationEnabled: true,
      foregroundOwnerId: null,
      engineReady: true,
      pendingNavigation: null,
    }),
    getAppInfo: () => ({
      version: '0.1.0',
      shellVersion: '0.1.0',
      platform: 'linux',
      hostname: 'studio',
      packaged: true,
    }),
    listTasks: () => TASKS,
    listDoneTasks: () => [],
    countDoneTasks: () => ({ ever: 214, recently: 12 }),
    getTaskDetail: id => {
      if (id === INVOICES_DETAIL.task.id) return INVOICES_DETAIL
      const task = TASKS.find(candidate => candidate.id === id)
      return task ? taskDetail(task, []) : null
    },
    previewTask: () => TASK_PREVIEW,
    listPendingApprovals: () => [sampleApproval()],
    foreseenPicture: () => 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg"/>',
    listOpenQuestions: () => [sampleQuestion()],
    providerStatuses: () => PROVIDERS,
    getSettings: () => SETTINGS,
    updateSettings: patch => ({
      ...SETTINGS,
      ...patch,
      stopShortcut: SETTINGS.stopShortcut,
    }),
    getOperator: () => OPERATOR,
    listRules: () => RULES,
    getApiKeyStatus: () => NO_KEY,
    getAccountStatus: () => SIGNED_IN,
    listApiKeys: () => [
      {
        id: 'key_1',
        name: 'Home server',
        prefix: 'vk_3fa1',
        createdAt: minutesAgo(9000),
        lastUsedAt: minutesAgo(90),
        revokedAt: null,
      },
    ],
    getAiStatus: () => LOADED_AI,
    getNodeStatus: () => NODE_OFF,
    getUpdateStatus: () => sampleUpdates(),
    getUiStatus: () => ({ build: 1, bridge: 4, source: 'bundled', pending: null }),
    discoveryQuestions: () => QUESTIONS,
    listProfile: () => ({ facts: [], suggestions: [] }),
    getObservationStatus: () => NOT_OBSERVING,
    getPerf: () => PERF,
    listAgents: () => [VELMORA],
    listConnections: () => CONNECTIONS,
    councilOptions: () => COUNCIL_OPTIONS,
    listCouncils: () => COUNCILS,
    getCouncil: id => (id === RUNNING_COUNCIL.id ? RUNNING_COUNCIL : null),
    getRemoteStatus: () => REMOTE_ONLINE,
    listDevices: () => sampleDevices(),
    listDeviceApprovals: () => [],
    listDrafts: () => ({}),
    keepDraft: () => {},
    uiReady: () => {},
    stopAll: () => {},
    setAutomationEnabled: () => {},
  }
}
