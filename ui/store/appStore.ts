import type { TaskEventKind } from '@velmora/core/types'
import {
  type AccountStatus,
  type AiStatus,
  type ApiKeyStatus,
  type AppEvent,
  type ApprovalView,
  type AppState,
  BOXES,
  type NodeStatus,
  QUESTION_STATES,
  RECENT_CONVERSATIONS,
  type SettingsView,
  TASK_LIMIT,
  type TaskView,
  type UpdateStatus,
  type VelmoraBridge,
} from '../../src/shared/bridge/index.ts'
import type { Route } from '../../src/shared/route.ts'
import { isFinishedTask, thrownMessage } from '../text/index.ts'
import { conversationsOf } from './conversations.ts'
import { drafts } from './drafts.ts'
import { type AppSnapshot, INITIAL_SNAPSHOT } from './snapshot.ts'

type Navigate = (route: Route) => void

const QUESTION_DELAY_MS = 150
const QUESTION_EVENTS: readonly TaskEventKind[] = ['clarification.requested', 'clarification.answered']

/**
 * The page's mirror of the main process: loaded once, kept current by events, read through `useAppStore`.
 * Screens put the records that their own requests answer back with the setters.
 *
 * Where to read on: `snapshot` lists what the page knows, `src/shared/bridge` what it may ask and which events come,
 * and `src/main/bridge` answers.
 */
export class AppStore {
  readonly #findBridge: () => VelmoraBridge | undefined
  readonly #onReady: () => void
  readonly #listeners = new Set<() => void>()
  readonly #eventListeners = new Set<(event: AppEvent) => void>()
  #taskMap = new Map<string, TaskView>()
  /** The kinds of event that came while the start-up load ran. */
  readonly #missed = new Set<AppEvent['type']>()
  #snapshot = INITIAL_SNAPSHOT
  #navigator: Navigate | null = null
  #pendingNavigation: Route | null = null
  #questionsTimer: ReturnType<typeof setTimeout> | null = null
  #started = false

  constructor(page: { readonly findBridge: () => VelmoraBridge | undefined; readonly onReady: () => void }) {
    this.#findBridge = page.findBridge
    this.#onReady = page.onReady
  }

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  readonly getSnapshot = (): AppSnapshot => this.#snapshot

  /** Loads the state; a failure ends up in `loadError`. A second call does nothing. */
  async init(): Promise<void> {
    if (this.#started) return
    this.#started = true
    const bridge = this.#findBridge()
    if (!bridge) {
      this.set({ loadError: 'The connection to Velmora is missing. Restart the app.' })
      return
    }
    // First of all, so that nothing sent during the load is lost.
    bridge.onEvent(event => this.onEvent(event))
    try {
      await this.#load(bridge)
    } catch (error) {
      this.set({ loadError: thrownMessage(error) })
    }
  }

  /** Every event of the main process, after the store has taken it in. */
  onAppEvent(listener: (event: AppEvent) => void): () => void {
    this.#eventListeners.add(listener)
    return () => this.#eventListeners.delete(listener)
  }

  /** The latest navigation waits until the page can navigate. */
  setNavigator(navigate: Navigate): () => void {
    this.#navigator = navigate
    const waiting = this.#pendingNavigation
    this.#pendingNavigation = null
    if (waiting) navigate(waiting)
    return () => {
      if (this.#navigator === navigate) this.#navigator = null
    }
  }

  readonly go = (route: Route): void => this.navigate(route)

  navigate(route: Route): void {
    if (this.#navigator) this.#navigator(route)
    else this.#pendingNavigation = route
  }

  /** For what a request has answered: that can arrive after the events that it caused, so an older record changes nothing. */
  upsertTask(task: TaskView): void {
    const held = this.#taskMap.get(task.id)
    if (!held || task.updatedAt >= held.updatedAt) this.#setTask(task)
  }

  setSettings(settings: SettingsView): void {
    this.set({ settings, automationEnabled: settings.automationEnabled })
  }

  setAccount(account: AccountStatus): void {
    this.set({ account })
  }

  setAi(ai: AiStatus): void {
    this.set({ ai })
  }

  setNode(node: NodeStatus): void {
    this.set({ node })
  }

  setUpdates(updates: UpdateStatus): void {
    this.set({ updates })
  }

  setApiKey(apiKey: ApiKeyStatus): void {
    this.set({ apiKey })
  }

  replayWelcome(replayingWelcome: boolean): void {
    this.set({ replayingWelcome })
  }

  /** Its end is heard of a moment later. */
  endQuestion(toolCallId: string): void {
    this.set({ questions: this.#snapshot.questions.filter(question => question.toolCallId !== toolCallId) })
  }

  async refreshSettings(): Promise<void> {
    await this.#read(
      bridge => bridge.getSettings(),
      settings => this.setSettings(settings),
    )
  }

  /** Bursts of calls become one request, 150 ms after the first. */
  refreshQuestions(): void {
    this.#questionsTimer ??= setTimeout(() => {
      this.#questionsTimer = null
      this.#read(
        bridge => bridge.listOpenQuestions(),
        questions => this.set({ questions }),
      )
    }, QUESTION_DELAY_MS)
  }

  onEvent(event: AppEvent): void {
    if (!this.#snapshot.ready) this.#missed.add(event.type)
    this.#apply(event)
    for (const listener of this.#eventListeners) {
      try {
        listener(event)
      } catch {
        // One screen's mistake must not keep the event from the others.
      }
    }
  }

  /** Newest first; beyond the limit, only those are kept that haven't ended or that a recent conversation leads to. */
  sortedTasks(): readonly TaskView[] {
    const tasks = [...this.#taskMap.values()].sort((a, b) => compare(b.createdAt, a.createdAt))
    if (tasks.length <= TASK_LIMIT) return tasks
    const recent = new Set(conversationsOf(tasks, RECENT_CONVERSATIONS).map(({ task }) => task))
    const kept = tasks.filter(
      (task, index) => index < TASK_LIMIT || !isFinishedTask(task.state) || recent.has(task),
    )
    this.#taskMap = new Map(kept.map(task => [task.id, task]))
    return kept
  }

  set(patch: Partial<AppSnapshot>): void {
    this.#snapshot = { ...this.#snapshot, ...patch }
    for (const listener of this.#listeners) listener()
  }

  async #load(bridge: VelmoraBridge): Promise<void> {
    const [
      state,
      info,
      tasks,
      approvals,
      questions,
      providers,
      settings,
      apiKey,
      account,
      ai,
      node,
      updates,
      begun,
    ] = await Promise.all([
      bridge.getAppState(),
      bridge.getAppInfo(),
      bridge.listTasks({ limit: TASK_LIMIT }),
      bridge.listPendingApprovals(),
      bridge.listOpenQuestions(),
      bridge.providerStatuses(),
      bridge.getSettings(),
      bridge.getApiKeyStatus(),
      bridge.getAccountStatus().catch(() => null),
      bridge.getAiStatus().catch(() => null),
      bridge.getNodeStatus().catch(() => null),
      bridge.getUpdateStatus().catch(() => null),
      bridge.listDrafts(BOXES).catch(() => ({})),
    ])
    drafts.restore(begun)
    for (const task of tasks) this.#taskMap.set(task.id, task)
    const before = this.#snapshot
    this.set({
      ready: true,
      info,
      tasks: this.sortedTasks(),
      approvals,
      questions,
      providers,
      settings,
      apiKey,
      account,
      ai: before.ai ?? ai,
      node: before.node ?? node,
      updates: before.updates ?? updates,
      automationEnabled: state.automationEnabled,
      foregroundOwnerId: state.foregroundOwnerId,
      // Announced once only, so what an event said must not be taken back.
      engineReady: before.engineReady || state.engineReady,
    })
    if (state.pendingNavigation) this.navigate(state.pendingNavigation)
    this.#onReady()
    this.#readMissed()
  }

  /** What an event changed during the load was overwritten by answers that may be older: read it once more. */
  #readMissed(): void {
    const missed = (...types: AppEvent['type'][]) => types.some(type => this.#missed.has(type))
    if (missed('task.updated', 'task.event')) this.refreshQuestions()
    if (missed('task.updated')) {
      this.#read(
        bridge => bridge.listTasks({ limit: TASK_LIMIT }),
        tasks => {
          for (const task of tasks) this.#taskMap.set(task.id, task)
          this.set({ tasks: this.sortedTasks() })
        },
      )
    }
    if (missed('approval.updated')) {
      this.#read(
        bridge => bridge.listPendingApprovals(),
        approvals => this.set({ approvals }),
      )
    }
    if (missed('app.providers')) {
      this.#read(
        bridge => bridge.providerStatuses(),
        providers => this.set({ providers }),
      )
    }
    if (missed('automation.changed', 'foreground.changed')) {
      this.#read(
        bridge => bridge.getAppState(),
        state => this.#takeState(state),
      )
    }
    if (missed('settings.changed')) this.refreshSettings()
    if (missed('account.changed')) this.#readAccount()
    this.#missed.clear()
  }

  #takeState(state: AppState): void {
    this.#setAutomation(state.automationEnabled)
    this.set({ foregroundOwnerId: state.foregroundOwnerId })
    if (state.pendingNavigation) this.navigate(state.pendingNavigation)
  }

  #apply(event: AppEvent): void {
    switch (event.type) {
      case 'task.updated':
        this.#takeTask(event.task)
        break
      case 'approval.updated':
        this.#takeApproval(event.approval)
        break
      case 'task.event':
        if (QUESTION_EVENTS.includes(event.event.kind)) this.refreshQuestions()
        break
      case 'automation.changed':
        this.#setAutomation(event.enabled)
        break
      case 'foreground.changed':
        this.set({ foregroundOwnerId: event.ownerTaskId })
        break
      case 'task.reading': {
        const { [event.taskId]: _, ...others } = this.#snapshot.reading
        this.set({ reading: event.share === null ? others : { ...others, [event.taskId]: event.share } })
        break
      }
      case 'app.providers':
        this.set({ providers: event.statuses })
        break
      case 'app.engine':
        this.set({ engineReady: event.ready })
        break
      case 'draft.found':
        drafts.takeUp(event.place, event.draft)
        break
      case 'app.navigate':
        this.navigate(event.target)
        break
      case 'settings.changed':
        this.refreshSettings()
        break
      case 'ai.status':
        this.setAi(event.status)
        break
      case 'node.status':
        this.setNode(event.status)
        break
      case 'updates.status':
        this.setUpdates(event.status)
        break
      case 'account.changed':
        this.#readAccount()
        break
    }
  }

  /** Events come in their order, whatever the clock said meanwhile. */
  #takeTask(task: TaskView): void {
    const before = this.#taskMap.get(task.id)?.state
    this.#setTask(task)
    const asked = this.#snapshot.questions.some(({ taskId }) => taskId === task.id)
    const mayAsk =
      asked || QUESTION_STATES.includes(task.state) || (before && QUESTION_STATES.includes(before))
    if (mayAsk && before !== task.state) this.refreshQuestions()
  }

  /** Delegated tasks are shown with those that they work for. */
  #setTask(task: TaskView): void {
    if (task.parentId) return
    this.#taskMap.set(task.id, task)
    this.set({ tasks: this.sortedTasks() })
  }

  #takeApproval(approval: ApprovalView): void {
    const approvals = this.#snapshot.approvals.filter(({ id }) => id !== approval.id)
    if (approval.state === 'pending') approvals.push(approval)
    this.set({ approvals: approvals.sort((a, b) => compare(a.requestedAt, b.requestedAt)) })
  }

  #setAutomation(automationEnabled: boolean): void {
    const { settings } = this.#snapshot
    this.set({ automationEnabled, settings: settings && { ...settings, automationEnabled } })
  }

  #readAccount(): void {
    this.#read(
      bridge => bridge.getAccountStatus(),
      account => this.setAccount(account),
    )
    this.#read(
      bridge => bridge.getApiKeyStatus(),
      apiKey => this.setApiKey(apiKey),
    )
  }

  /** Reads in the background: a failure keeps what the page has. */
  async #read<T>(request: (bridge: VelmoraBridge) => Promise<T>, take: (answer: T) => void): Promise<void> {
    const bridge = this.#findBridge()
    if (!bridge) return
    const answer = await request(bridge).then(
      value => ({ value }),
      () => null,
    )
    if (answer) take(answer.value)
  }
}

/** ISO times of one form compare as texts. */
function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
