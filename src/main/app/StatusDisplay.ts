import type { SqliteStore, TaskEngine, TaskState } from '@velmora/core'
import type { OpenQuestion } from '../../shared/bridge/index.ts'
import { stuckTasks } from '../../shared/stuckTasks.ts'
import type { HostStatus } from '../desktop/tray.ts'

const RUNNING_STATES: readonly TaskState[] = ['queued', 'planning', 'running', 'waiting_for_resource']
const STATUS_THROTTLE_MS = 300

interface Collaborators {
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'isAutomationEnabled' | 'listPendingApprovals'>
  readonly openQuestions: () => readonly OpenQuestion[]
  readonly show: (status: HostStatus) => void
}

/** Keeps tray and taskbar in step with the engine, however fast its events come. */
export class StatusDisplay {
  readonly #with: Collaborators
  #statusTimer: NodeJS.Timeout | undefined
  #stopped = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  hostStatus(): HostStatus {
    const { store, engine, openQuestions } = this.#with
    try {
      const asking = [...engine.listPendingApprovals(), ...openQuestions()]
      const resting = store.listTaskSummaries({ states: ['paused', 'waiting_for_resource'], parentId: null })
      return {
        automationEnabled: engine.isAutomationEnabled(),
        running: store.listTasks({ states: RUNNING_STATES }).length,
        needsYou: asking.length + stuckTasks(resting, asking).length,
      }
    } catch {
      return { automationEnabled: false, running: 0, needsYou: 0 }
    }
  }

  /** Shows the status as it is a moment later, so that the last of many changes is always seen. */
  scheduleStatus(): void {
    if (this.#statusTimer || this.#stopped) return
    this.#statusTimer = setTimeout(() => {
      this.#statusTimer = undefined
      this.#with.show(this.hostStatus())
    }, STATUS_THROTTLE_MS)
  }

  stop(): void {
    this.#stopped = true
    clearTimeout(this.#statusTimer)
  }
}
