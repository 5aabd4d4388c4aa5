import { type EngineEvent, OPEN_TASK_STATES } from '@velmora/core'
import type { Platform, TrayItem } from '@velmora/platform'
import { shortcutLabel } from '../../shared/shortcut.ts'
import { cleanTitle } from '../../shared/title.ts'
import { openQuestions } from '../bridge/questions.ts'
import { taskView } from '../bridge/views.ts'
import { attentionOverlay } from '../desktop/icons.ts'
import { ControlIndicator } from '../desktop/indicator.ts'
import type { Notifier } from '../desktop/notifications.ts'
import type { StopShortcut } from '../desktop/shortcut.ts'
import { type HostStatus, TrayController } from '../desktop/tray.ts'
import type { Services } from '../services/Services.ts'
import type { AutomationSwitch } from './AutomationSwitch.ts'
import type { MainWindow } from './MainWindow.ts'
import { StatusDisplay } from './StatusDisplay.ts'

const MAX_SEEDED_TASKS = 500

interface Collaborators {
  readonly platform: Platform
  readonly services: Pick<Services, 'engine' | 'store' | 'registry' | 'paths' | 'log'>
  readonly window: MainWindow
  readonly notifier: Notifier
  readonly automation: AutomationSwitch
  readonly shortcut: Pick<StopShortcut, 'status'>
  readonly requestQuit: () => void
  /** What the services add to the tray's menu. */
  readonly trayEntries: () => readonly TrayItem[]
}

/** What the desktop shows of the engine's work beside the window: tray, taskbar, indicator strip and notifications. */
export class Surfaces {
  readonly indicator: ControlIndicator
  readonly #with: Collaborators
  readonly #tray: TrayController
  readonly #status: StatusDisplay
  #stopped = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    const { platform, services, window, automation, requestQuit, trayEntries } = collaborators
    const { store, engine, paths, log } = services
    this.indicator = new ControlIndicator({
      platform,
      paths,
      log,
      onStop: () => automation.stopForegroundTask(),
    })
    this.#tray = new TrayController(platform.tray, {
      open: () => window.show(),
      stopAll: () => automation.stopFromTray(),
      resume: () => automation.resumeAutomation('Turned back on from the tray'),
      quit: requestQuit,
      shortcut: () => this.#registeredShortcut(),
      entries: trayEntries,
    })
    this.#status = new StatusDisplay({
      store,
      engine,
      openQuestions: () => openQuestions(services),
      show: status => {
        this.#tray.update(status)
        this.#updateOverlay(status)
      },
    })
  }

  start(): void {
    const { notifier, services } = this.#with
    notifier.seed(services.store.listTasks({ states: OPEN_TASK_STATES, limit: MAX_SEEDED_TASKS }))
    this.#tray.create(this.#status.hostStatus())
  }

  onEngineEvent(event: EngineEvent): void {
    if (event.type === 'foreground.changed') this.#syncIndicator()
    if (changesStatus(event)) this.#status.scheduleStatus()
    // Notifications never delay the engine.
    setImmediate(() => this.#with.notifier.handle(event))
  }

  /** Brings tray and taskbar up to date. */
  statusChanged(): void {
    this.#status.scheduleStatus()
  }

  /** Tray and indicator show the stop shortcut. */
  shortcutChanged(): void {
    this.#status.scheduleStatus()
    this.#syncIndicator()
  }

  /** A window has its entry in the taskbar only once it is there. */
  windowAppeared(): void {
    this.#updateOverlay(this.#status.hostStatus())
  }

  stop(): void {
    this.#stopped = true
    this.#status.stop()
    this.indicator.destroy()
    this.#tray.destroy()
  }

  #syncIndicator(): void {
    if (this.#stopped) return
    const owner = this.#with.services.engine.foregroundOwner()
    const shortcut = this.#registeredShortcut()
    if (owner) {
      const title = cleanTitle(taskView(owner).title)
      this.indicator.show({ title, shortcut: shortcut && shortcutLabel(shortcut) })
    } else this.indicator.hide()
  }

  #registeredShortcut(): string | null {
    const { registered, accelerator } = this.#with.shortcut.status()
    return registered ? accelerator : null
  }

  /** Only the taskbar of Windows has a place for it. */
  #updateOverlay({ needsYou }: HostStatus): void {
    if (process.platform !== 'win32') return
    const window = this.#with.window.get()
    if (needsYou > 0) window?.setBadge(attentionOverlay(), `${needsYou} waiting for you`)
    else window?.setBadge(null, '')
  }
}

function changesStatus(event: EngineEvent): boolean {
  switch (event.type) {
    case 'task.updated':
    case 'approval.updated':
    case 'automation.changed':
      return true
    case 'task.event':
      return event.event.kind.startsWith('clarification')
    default:
      return false
  }
}
