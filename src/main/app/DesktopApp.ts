import { messageOf, within } from '@velmora/ground'
import type { AppWindow, Off, Platform } from '@velmora/platform'
import { LiveUi } from '@velmora/updates'
import type { Route } from '../../shared/route.ts'
import { anthropicKey } from '../account/anthropicKey.ts'
import { appEvent } from '../bridge/appEvent.ts'
import { registerIpc } from '../bridge/registerIpc.ts'
import { appIcon } from '../desktop/icons.ts'
import type { IndicatorRendering, IndicatorSnapshot } from '../desktop/indicator.ts'
import { Notifier } from '../desktop/notifications.ts'
import { watchPower } from '../desktop/power.ts'
import { interfaceUrl, isUiUrl } from '../desktop/protocol.ts'
import { StopShortcut } from '../desktop/shortcut.ts'
import { createMainWindow } from '../desktop/window.ts'
import { DraftKeeper } from '../drafts/DraftKeeper.ts'
import { attempt } from '../services/PartRunner.ts'
import { findService, type ServicePart } from '../services/ServicePart.ts'
import type { Services } from '../services/Services.ts'
import { SettingsService } from '../settings/settings.ts'
import type { AppContext } from './AppContext.ts'
import { AutomationSwitch } from './AutomationSwitch.ts'
import { createAppParts } from './appParts.ts'
import { firstPicture } from './firstPicture.ts'
import { Leaving } from './Leaving.ts'
import { MainWindow } from './MainWindow.ts'
import { ProviderWatch } from './ProviderWatch.ts'
import { pageMethods } from './pageMethods.ts'
import { Surfaces } from './Surfaces.ts'
import { showWithoutTray } from './showWithoutTray.ts'

/** A page that hangs keeps nobody from logging out. */
const HAND_OVER_MS = 1_000

interface DesktopOptions {
  /** Started without a window, as at login. */
  readonly hidden: boolean
  readonly smoke: boolean
}

/**
 * The application on the user's desktop: builds what the user sees and the services around the engine, and starts them.
 * Every way of ending the process ends in `quit`.
 */
export class DesktopApp {
  readonly #platform: Platform
  readonly #services: Services
  readonly #options: DesktopOptions
  readonly #settings: SettingsService
  readonly #shortcut: StopShortcut
  readonly #window: MainWindow
  readonly #surfaces: Surfaces
  readonly #providers: ProviderWatch
  readonly #context: AppContext
  readonly #parts: readonly ServicePart[]
  readonly #disposers: Off[] = []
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
      tray,
      host,
      established: () => anthropicKey(secrets) !== undefined || store.listTasks({ limit: 1 }).length > 0,
    })
    this.#window = new MainWindow({
      create: () => createMainWindow(platform, paths, appIcon, store),
      address: interfaceUrl,
      log,
      isQuitting,
      draftsKept: async () => (await findService(this.#parts, DraftKeeper)?.settle()) !== false,
      onClose: (request, window) => leaving.onWindowClose(request, window),
      onPainted: () => this.#surfaces.windowAppeared(),
      onFailed: error => {
        if (!options.smoke) void dialogs.errorBox('Velmora could not open its window', messageOf(error))
      },
    })
    const notifier = new Notifier({
      notices,
      preference: () => this.#settings.notifications(),
      agentForTask: taskId => store.getAgent(store.getTask(taskId)?.agentId ?? ''),
      windowFocused: () => this.#window.isFocused(),
      open: target => this.#window.open(target),
      icon: appIcon,
      log,
    })
    const automation = new AutomationSwitch({ engine, notifier, dialogs, log })
    const leaving = new Leaving({
      store,
      dialogs,
      tray,
      settings: this.#settings,
      notifier,
      log,
      window: this.#window,
      isQuitting,
      quit: () => void this.quit(0),
    })
    this.#surfaces = new Surfaces({
      platform,
      services,
      window: this.#window,
      notifier,
      automation,
      shortcut: this.#shortcut,
      requestQuit: () => void leaving.requestQuit(),
      // Devices come before observation.
      trayEntries: () => [...this.#parts, ...services.parts].flatMap(part => part.tray?.() ?? []),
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
      notifier,
      find: kind => findService(this.#allParts(), kind),
      quit: () => this.quit(0),
      statusChanged: () => this.#surfaces.statusChanged(),
      shortcutChanged: () => this.#surfaces.shortcutChanged(),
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
      this.#surfaces.shortcutChanged()
      // The page promises the keys only once they work.
      this.#window.send({ type: 'settings.changed' })
    })
    this.#disposers.push(
      this.#registerBridge(),
      ...this.#allParts().map(part => runner.attach(part, this.#context)),
      engine.subscribe(event => {
        this.#window.send(appEvent(event, store))
        this.#surfaces.onEngineEvent(event)
      }),
      watchPower(power, engine, log, () => {
        for (const part of this.#allParts()) part.wake?.()
      }),
      power.on('session-end', () => void this.quit(0)),
    )
    if (!hidden || smoke) this.#window.ensureWindow(!smoke)
    void firstPicture(this.#window.get())
      // Node.js reads what it needs for encrypted connections only then, too.
      .then(() => import('../start/joinNetwork.ts'))
      .then(({ joinNetwork }) => joinNetwork(log))
      .catch(error => log.warn(`the network's settings can't be used: ${messageOf(error)}`))
      .then(() => this.#startBehindWindow())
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
    return this.#surfaces.indicator.snapshot()
  }

  indicatorRendered(): Promise<IndicatorRendering | null> {
    return this.#surfaces.indicator.rendered()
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
    const { runner } = this.#services
    const { hidden, smoke } = this.#options
    this.#surfaces.start()
    this.#providers.start()
    if (hidden && !smoke) this.#disposers.push(showWithoutTray(this.#platform.tray, () => this.showWindow()))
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
    this.#providers.pushProviders()
    this.#surfaces.shortcutChanged()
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

  /** A step that fails doesn't keep the rest from ending in order. */
  async #dispose(): Promise<void> {
    const { log, shutdown } = this.#services
    this.#providers.stop()
    const steps = [
      // What the user has typed last.
      () => within(this.#window.mayUnload(), HAND_OVER_MS),
      // Nothing answers its page from here on, and services may take seconds to stop.
      () => this.mainWindow()?.destroy(),
      ...this.#disposers.splice(0),
      () => this.#shortcut.dispose(),
      () => this.#surfaces.stop(),
      () => shutdown(this.#parts),
    ]
    for (const step of steps) await attempt(step, error => log.error('shutdown failed', error))
  }
}
