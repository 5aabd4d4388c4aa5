import { Listeners, type Logger, within } from '@velmora/ground'
import type { AppWindow, Cancellable, Off } from '@velmora/platform'
import { type AppEvent, EVENT_CHANNEL } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'

/** A page that crashes again within this time is loaded again once it is over, or when the user asks for the window. */
const RELOAD_EVERY_MS = 60_000

/** Far longer than a slow computer takes for the first picture of a page that has loaded. */
const PAINT_TIMEOUT_MS = 15_000
/** A page that takes longer to say whether it may end hangs. */
const ANSWER_TIMEOUT_MS = 5_000
const NOTHING_DRAWN =
  'Its page stayed empty. Open Velmora again to try once more; if that doesn’t help, install it anew.'

interface Collaborators {
  /** Makes a window that is neither loaded nor shown. */
  readonly create: () => AppWindow
  /** The interface's address, which can change between two loads. */
  readonly address: () => string
  readonly log: Logger
  readonly isQuitting: () => boolean
  /** Whether all that the user has begun to write is safe. */
  readonly draftsKept: () => Promise<boolean>
  readonly onClose: (request: Cancellable, window: AppWindow) => void
  readonly onPainted: () => void
  /** The user has no window then, and has to be told another way. */
  readonly onFailed: (error: unknown) => void
}

/** The page begins to load, it listens, or it crashed. */
export type PageEvent = 'loading' | 'listening' | 'gone'

/** The one main window, made anew whenever it is needed and gone, and what its page is told. */
export class MainWindow {
  readonly #with: Collaborators
  #window: AppWindow | undefined
  /** There is nothing to see in the window until its page is loaded again. */
  #pageGone = false
  #lastReload = 0
  #load: Promise<void> | undefined
  /** From the page's first question about the application's state until it loads again. */
  #rendererListening = false
  #waitingTarget: Route | null = null
  readonly #followers = new Listeners<[event: PageEvent, reason?: string]>()

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** The window, while there is one. */
  get(): AppWindow | undefined {
    return this.#window?.destroyed() ? undefined : this.#window
  }

  isFocused(): boolean {
    const window = this.get()
    return Boolean(window?.visible() && window.focused())
  }

  /** Makes the window unless there is one; it appears with its first picture when `show` is set. */
  ensureWindow(show: boolean): AppWindow {
    const existing = this.get()
    if (existing) return existing
    const window = this.#with.create()
    this.#window = window
    this.#rendererListening = false
    this.#follow(window, show)
    void this.#loadInterface(window)
    return window
  }

  /** Brings the window in front of the user. */
  show(): void {
    if (this.#with.isQuitting()) return
    const window = this.ensureWindow(true)
    if (this.#pageGone) void this.#loadInterface(window)
    window.show(true)
  }

  /** Tells what becomes of the page, in this window and in every later one; a crash with its reason. */
  subscribe(listener: (event: PageEvent, reason?: string) => void): Off {
    return this.#followers.add(listener)
  }

  reload(): void {
    const window = this.get()
    if (window) void this.#loadInterface(window)
  }

  /** Moves the page to a place now, or as soon as it listens. */
  navigate(target: Route): void {
    if (this.#rendererListening && this.get()) this.send({ type: 'app.navigate', target })
    else this.#waitingTarget = target
  }

  open(target: Route): void {
    this.navigate(target)
    this.show()
  }

  /** The page listens from now on. Gives the place that it was asked to show meanwhile, once. */
  subscribed(): Route | null {
    const target = this.#waitingTarget
    this.#rendererListening = true
    // The user can also reload a crashed page.
    this.#pageGone = false
    this.#waitingTarget = null
    this.#followers.notify('listening')
    return target
  }

  /** Resolves when the page listens; at once while there is no window. */
  async listening(): Promise<void> {
    if (this.#rendererListening || !this.get()) return
    await new Promise<void>(resolve => {
      const off = this.subscribe(event => {
        if (event !== 'listening') return
        off()
        resolve()
      })
    })
  }

  /** Whether the page could end now without losing anything. Asked, it hands over what it still holds. */
  async mayUnload(): Promise<boolean> {
    // One that has crashed or hangs has nothing left to hand over.
    const answer = this.get()
      ?.page.mayUnload()
      .catch(() => true)
    const agrees = answer && (await within(answer, ANSWER_TIMEOUT_MS))
    return agrees !== false && (await this.#with.draftsKept())
  }

  /** Nothing waits for a page that isn't there: it reads the present state when it comes. */
  send(event: AppEvent): void {
    try {
      this.get()?.page.push(EVENT_CHANNEL, event)
    } catch {
      // The page has just gone.
    }
  }

  #follow(window: AppWindow, show: boolean): void {
    const { onClose, onPainted } = this.#with
    const { page } = window
    page.on('load-start', () => {
      this.#rendererListening = false
      this.#pageGone = false
      this.#followers.notify('loading')
    })
    let waiting: NodeJS.Timeout | undefined
    const offs = [
      page.on('load-start', () => clearTimeout(waiting)),
      page.on('first-paint', () => {
        for (const off of offs) off()
        clearTimeout(waiting)
        if (show) window.show(true)
        onPainted()
      }),
      // A page whose script fails draws nothing, and its window would stay outside the screen without a word.
      page.on('loaded', () => {
        clearTimeout(waiting)
        waiting = setTimeout(() => this.#fail(window, new Error(NOTHING_DRAWN)), PAINT_TIMEOUT_MS)
      }),
    ]
    page.on('gone', reason => this.#onPageGone(reason))
    window.on('close', request => onClose(request, window))
    window.on('closed', () => {
      if (this.#window === window) this.#window = undefined
    })
  }

  #onPageGone(reason: string): void {
    const { log, isQuitting } = this.#with
    log.error(`renderer exited: ${reason}`)
    this.#pageGone = true
    this.#rendererListening = false
    if (isQuitting() || reason === 'clean-exit') return
    this.#followers.notify('gone', reason)
    // A follower may have loaded another page already.
    const isBack = !this.#pageGone
    const wait = this.#lastReload + RELOAD_EVERY_MS - Date.now()
    if (isBack || wait <= 0) this.#reloadGone()
    else setTimeout(() => this.#pageGone && this.#reloadGone(), wait).unref()
  }

  #reloadGone(): void {
    this.#lastReload = Date.now()
    if (this.#pageGone && !this.#with.isQuitting()) this.reload()
  }

  async #loadInterface(window: AppWindow): Promise<void> {
    this.#pageGone = false
    const load = window.load(this.#with.address())
    this.#load = load
    try {
      await load
    } catch (error) {
      // Another page may be taking its place already.
      if (this.#load === load) this.#fail(window, error)
    }
  }

  #fail(window: AppWindow, error: unknown): void {
    const { log, isQuitting, onFailed } = this.#with
    log.error('window failed to load', error)
    // A page that crashed or was closed meanwhile is no failure of the window.
    if (isQuitting() || this.#pageGone || window.destroyed()) return
    this.#pageGone = true
    onFailed(error)
  }
}
