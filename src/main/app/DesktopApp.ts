import { type EngineEvent, TASK_STATES, TERMINAL_TASK_STATES } from '@velmora/core'
import { messageOf } from '@velmora/ground'
import type { AppWindow, Off, Platform } from '@velmora/platform'
import { LiveUi } from '@velmora/updates'
import type { Route } from '../../shared/route.ts'
import { shortcutLabel } from '../../shared/shortcut.ts'
import { cleanTitle } from '../../shared/title.ts'
import { anthropicKey } from '../account/anthropicKey.ts'
import { appEvent } from '../bridge/appEvent.ts'
import { openQuestions } from '../bridge/questions.ts'
import { registerIpc } from '../bridge/registerIpc.ts'
import { summaryView, taskView } from '../bridge/views.ts'
import { appIcon, attentionOverlay } from '../desktop/icons.ts'
import { ControlIndicator, type IndicatorRendering, type IndicatorSnapshot } from '../desktop/indicator.ts'
import { Notifier } from '../desktop/notifications.ts'
import { watchPower } from '../desktop/power.ts'
import { interfaceUrl, isUiUrl } from '../desktop/protocol.ts'
import { StopShortcut } from '../desktop/shortcut.ts'
import { type HostStatus, TrayController } from '../desktop/tray.ts'
import { createMainWindow } from '../desktop/window.ts'
import type { Services } from '../services/createServices.ts'
import { attempt } from '../services/PartRunner.ts'
import { findService, type ServicePart } from '../services/ServicePart.ts'
import { SettingsService } from '../settings/settings.ts'
import type { AppContext } from './AppContext.ts'
import { AutomationSwitch } from './AutomationSwitch.ts'
import { createAppParts } from './appParts.ts'
import { firstPicture } from './firstPicture.ts'
import { Leaving } from './Leaving.ts'
import { MainWindow } from './MainWindow.ts'
import { ProviderWatch } from './ProviderWatch.ts'
import { pageMethods } from './pageMethods.ts'
import { StatusDisplay } from './StatusDisplay.ts'
import { showWithoutTray } from './showWithoutTray.ts'

/** Tasks that have ended never change their state again. */
const OPEN_STATES = TASK_STATES.filter(state => !TERMINAL_TASK_STATES.includes(state))
const MAX_SEEDED_TASKS = 500

interface DesktopOptions {
  /** Started without a window, as at login. */
  readonly hidden: boolean
  readonly smoke: boolean
}

/**
 * The application on the user's desktop: its window, tray, indicator strip, notifications and stop shortcut, kept in
 * step with the engine. Every way of ending the process ends in `quit`.
 */
export class DesktopApp {
  readonly #platform: Platform
  readonly #services: Services
  readonly #options: DesktopOptions
  readonly #settings: SettingsService
  readonly #shortcut: StopShortcut
  readonly #window: MainWindow
  readonly #indicator: ControlIndicator
  readonly #tray: TrayController
  readonly #notifier: Notifier
  readonly #status: StatusDisplay
  readonly #providers: ProviderWatch
  readonly #context: AppContext
  readonly #parts: readonly ServicePart[]
  readonly #releases: Off[] = []
  #exiting: Promise<void> | undefined

  constructor(platform: Platform, services: Services, options: DesktopOptions) {
    this.#platform = platform
    this.#services = services
    this.#options = options
    const { store, secrets, engine, log, paths } = services
    const { host, hotkey, login, notices, dialogs, tray } = platform
    const isQuitting = () => this.isQuitting()

    this.#shortcut = new StopShortcut({ hotkey, onPress: () => automation.stopFromShortcut(), log })
    this.#settings = new SettingsService({
      store,
      engine,
      shortcut: this.#shortcut,
      login,
      host,
      established: () => anthropicKey(secrets) !== undefined || store.listTasks({ limit: 1 }).length > 0,
    })
    this.#window = new MainWindow({
      create: () => createMainWindow(platform, paths, appIcon),
      address: interfaceUrl,
      log,
      isQuitting,
      onClose: (request, window) => leaving.onWindowClose(request, window),
      onPainted: () => this.#showBadge(this.#status.now()),
      onFailed: error => {
        if (!options.smoke) void dialogs.errorBox('Velmora could not open its window', messageOf(error))
      },
    })
    this.#notifier = new Notifier({
      notices,
      preference: () => this.#settings.notifications(),
      agentForTask: taskId => store.getAgent(store.getTask(taskId)?.agentId ?? ''),
      windowFocused: () => this.#window.isFocused(),
      open: target => this.#window.open(target),
      icon: appIcon,
      log,
    })
    const automation = new AutomationSwitch({ engine, notifier: this.#notifier, dialogs, log })
    const leaving = new Leaving({
      store,
      dialogs,
      tray,
      settings: this.#settings,
      notifier: this.#notifier,
      log,
      window: this.#window,
      isQuitting,
      quit: () => void this.quit(0),
    })
    this.#indicator = new ControlIndicator({
      platform,
      paths,
      log,
      onStop: () => automation.stopForegroundTask(),
    })
    this.#tray = new TrayController(tray, {
      open: () => this.showWindow(),
      stopAll: () => automation.stopFromTray(),
      resume: () => automation.resume('Turned back on from the tray'),
      quit: () => void leaving.requestQuit(),
      shortcut: () => this.#registeredShortcut(),
      entries: () => this.#allParts().flatMap(part => part.tray?.() ?? []),
    })
    this.#status = new StatusDisplay({
      store,
      engine,
      openQuestions: () => openQuestions(store),
      show: status => {
        this.#tray.update(status)
        this.#showBadge(status)
      },
    })
    this.#providers = new ProviderWatch(services.statuses, statuses =>
      this.#window.send({ type: 'app.providers', statuses }),
    )
    this.#context = {
      platform,
      services,
      settings: this.#settings,
      window: this.#window,
      automation,
      smoke: options.smoke,
      notifier: this.#notifier,
      find: kind => findService(this.#allParts(), kind),
      quit: () => this.quit(0),
      statusChanged: () => this.#status.schedule(),
      shortcutChanged: () => this.#shortcutChanged(),
    }
    this.#parts = createAppParts(this.#context)
    if (!options.smoke) this.#settings.applyLaunchDefault()
  }

  /** Returns at once. The window comes first, and everything that its first picture doesn't need behind it. */
  start(): void {
    const { engine, store, log, runner } = this.#services
    const { power } = this.#platform
    const { hidden, smoke } = this.#options
    void this.#shortcut.apply(this.#settings.stopShortcut()).then(() => {
      this.#shortcutChanged()
      // The page promises the keys only once they work.
      this.#window.send({ type: 'settings.changed' })
    })
    this.#releases.push(
      this.#registerBridge(),
      ...this.#allParts().map(part => runner.attach(part, this.#context)),
      engine.subscribe(event => this.#onEngineEvent(event)),
      watchPower(power, engine, log, () => {
        for (const part of this.#allParts()) part.wake?.()
      }),
      power.on('session-end', () => void this.quit(0)),
    )
    if (!hidden || smoke) {
      this.#window.ensure(!smoke)
      // The page's largest question. Asked once while the browser still starts, it is answered much faster then.
      store.listTaskSummaries({ parentId: null, limit: 300 }).map(summaryView)
    }
    void firstPicture(this.#window.get()).then(() => this.#startBehindWindow())
  }

  /** The folder that the interface is served from now. */
  interfaceDir(): string {
    return findService(this.#allParts(), LiveUi)?.root() ?? this.#services.paths.rendererDir
  }

  mainWindow(): AppWindow | undefined {
    return this.#window.get()
  }

  showWindow(): void {
    this.#window.show()
  }

  navigate(target: Route): void {
    this.#window.navigate(target)
  }

  indicatorSnapshot(): IndicatorSnapshot | null {
    return this.#indicator.snapshot()
  }

  indicatorRendered(): Promise<IndicatorRendering | null> {
    return this.#indicator.rendered()
  }

  isQuitting(): boolean {
    return this.#exiting !== undefined
  }

  /** Ends the process in order; later calls join the first. */
  quit(code: number): Promise<void> {
    this.#exiting ??= Promise.resolve()
      .then(() => this.#dispose())
      .then(() => this.#platform.host.exit(code))
    return this.#exiting
  }

  #startBehindWindow(): void {
    if (this.isQuitting()) return
    const { store, runner } = this.#services
    const { hidden, smoke } = this.#options
    this.#notifier.seed(store.listTasks({ states: OPEN_STATES, limit: MAX_SEEDED_TASKS }))
    this.#tray.create(this.#status.now())
    this.#providers.start()
    if (hidden && !smoke) this.#releases.push(showWithoutTray(this.#platform.tray, () => this.showWindow()))
    for (const part of this.#parts) void runner.start(part, () => this.isQuitting())
    void this.#startServices()
  }

  async #startServices(): Promise<void> {
    const { log, start } = this.#services
    try {
      await start()
    } catch (error) {
      log.error('engine failed to start', error)
      return
    }
    this.#window.send({ type: 'app.engine', ready: true })
    this.#providers.look()
    this.#shortcutChanged()
  }

  #registerBridge(): Off {
    const { channels } = this.#platform
    const { log } = this.#services
    const ofParts = this.#allParts().flatMap(part => part.bridge?.(this.#context) ?? [])
    const gate = { channels, mainPage: () => this.mainWindow()?.page.id, isUiUrl, log }
    return registerIpc(gate, [...pageMethods(this.#context), ...ofParts])
  }

  /** Those of the core, and those that need the application around them. */
  #allParts(): readonly ServicePart[] {
    return [...this.#services.parts, ...this.#parts]
  }

  #onEngineEvent(event: EngineEvent): void {
    this.#window.send(appEvent(event, this.#services.store))
    if (event.type === 'foreground.changed') this.#syncIndicator()
    if (changesStatus(event)) this.#status.schedule()
    // Notifications never delay the engine.
    setImmediate(() => this.#notifier.handle(event))
  }

  #shortcutChanged(): void {
    this.#status.schedule()
    this.#syncIndicator()
  }

  #syncIndicator(): void {
    if (this.isQuitting()) return
    const owner = this.#services.engine.foregroundOwner()
    const shortcut = this.#registeredShortcut()
    if (owner) {
      const title = cleanTitle(taskView(owner).title)
      this.#indicator.show({ title, shortcut: shortcut && shortcutLabel(shortcut) })
    } else this.#indicator.hide()
  }

  #registeredShortcut(): string | null {
    const { registered, accelerator } = this.#shortcut.status()
    return registered ? accelerator : null
  }

  /** Only the taskbar of Windows has a place for it. */
  #showBadge({ needsYou }: HostStatus): void {
    if (process.platform !== 'win32') return
    if (needsYou > 0) this.mainWindow()?.setBadge(attentionOverlay(), `${needsYou} waiting for you`)
    else this.mainWindow()?.setBadge(null, '')
  }

  /** A step that fails doesn't keep the rest from ending in order. */
  async #dispose(): Promise<void> {
    const { log, engine, runner, shutdown } = this.#services
    this.#providers.stop()
    this.#status.stop()
    const steps = [
      ...this.#releases.splice(0),
      () => this.#shortcut.dispose(),
      () => this.#indicator.destroy(),
      () => this.#tray.destroy(),
      // Tasks pause before the model that they run on is gone.
      () => engine.shutdown(),
      () => runner.stop(this.#parts),
      shutdown,
    ]
    for (const step of steps) await attempt(step, error => log.error('shutdown failed', error))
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
