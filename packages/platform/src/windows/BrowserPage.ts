import type { Target } from '../browser/Browser.ts'
import { GoneError } from '../browser/Connection.ts'
import type { PageRequest } from '../browser/PageRequest.ts'
import { EventListeners } from '../EventListeners.ts'
import type { LoadFailure, Off, Page, SchemeAnswer } from '../platform.ts'
import type { ChannelHub } from './ChannelHub.ts'
import { endWhenStuck } from './endWhenStuck.ts'
import type { PageHome } from './PageHome.ts'
import { PageLink, type PageNews } from './PageLink.ts'
import { type PageState, pageScript, type ToPage } from './pageScript.ts'

interface PageEvents {
  'load-start': undefined
  loaded: undefined
  'first-paint': undefined
  'load-failed': LoadFailure
  gone: string
  /** The user wants the window closed; the answer says whether it may. */
  closing: { allow: boolean }
  state: PageState
}

interface Options {
  readonly home: PageHome
  readonly channels: ChannelHub
  readonly icon?: () => Uint8Array
  readonly bridgeScript: string
  readonly devTools: boolean
  readonly spellCheck: boolean
}

const NOTHING: SchemeAnswer = { status: 404, headers: {} }
/** Why a page failed that a policy of the user's organisation forbids, as the browser calls it. */
export const BLOCKED = 'BlockedByAdministrator'
const ZOOM_FACTOR = 1.2

let pages = 0

/** The page of a window. It outlives the browser's page, which can crash and be opened again. */
export class BrowserPage implements Page {
  readonly id = `page-${++pages}`
  readonly #options: Options
  readonly #listeners = new EventListeners<PageEvents>()
  readonly #link: PageLink
  #target: Target | undefined
  #stopWatching = (): void => {}
  #prepared: Promise<unknown> = Promise.resolve()
  #address = ''
  #loading = false
  #failure: string | null = null
  /** The address that the layer itself is loading; a page can't go anywhere else. */
  #expected: string | null = null
  /** Whether the browser has asked for it. */
  #isAsked = false
  /** The page's own attempt to leave, from its beginning until the browser asks whether it may. */
  #leaving: { readonly url: string; readonly reload: boolean } | null = null
  #state: PageState = { focused: false, visible: false, dark: false, ratio: 1 }
  #keys: readonly string[] = []
  #onKey: (key: string) => void = () => {}
  #zoom = 0
  /** Device pixels for each pixel of the page as it is without our zoom. */
  #plainRatio = 1

  constructor(options: Options) {
    this.#options = options
    this.#link = new PageLink({
      page: this.id,
      address: () => this.#address,
      channels: options.channels,
      onNews: news => this.#heard(news),
      onGreeting: () => this.#tell(['keys', this.#keys]),
    })
  }

  address(): string {
    return this.#address
  }

  loading(): boolean {
    return this.#loading
  }

  state(): PageState {
    return this.#state
  }

  on<E extends keyof PageEvents>(event: E, listener: (value: PageEvents[E]) => void): Off {
    return this.#listeners.on(event, listener)
  }

  push(channel: string, value: unknown): void {
    this.#tell(['push', channel, value])
  }

  async run(script: string): Promise<unknown> {
    const { result, exceptionDetails } = await this.#open().send('Runtime.evaluate', {
      expression: script,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
      allowUnsafeEvalBlockedByCSP: false,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value
  }

  async mayUnload(): Promise<boolean> {
    const question = "dispatchEvent(new Event('beforeunload', { cancelable: true }))"
    return (await this.run(question)) !== false
  }

  /** Puts a text on the clipboard, as if the user had copied it from this page. */
  async copy(text: string): Promise<void> {
    await this.#open().send('Emulation.setFocusEmulationEnabled', { enabled: true })
    const copied = await this.run(`(() => {
      addEventListener('copy', event => {
        event.clipboardData.setData('text/plain', ${JSON.stringify(text)})
        event.preventDefault()
      }, { once: true })
      return document.execCommand('copy')
    })()`)
    if (!copied) throw new Error('The text could not be copied to the clipboard.')
  }

  async capture(): Promise<Uint8Array> {
    const { data } = await this.#open().send('Page.captureScreenshot', { format: 'png' })
    return Buffer.from(data, 'base64')
  }

  zoom(): number {
    return this.#zoom
  }

  setZoom(level: number): void {
    // While it is zoomed, the page may still report the level before.
    if (this.#zoom === 0) this.#plainRatio = this.#state.ratio
    this.#zoom = level
    const scale = ZOOM_FACTOR ** level
    // Without a size of its own, the page keeps following the window.
    const metrics = { width: 0, height: 0, scale, deviceScaleFactor: scale * this.#plainRatio, mobile: false }
    if (level === 0) this.#command(target => target.send('Emulation.clearDeviceMetricsOverride', {}))
    else this.#command(target => target.send('Emulation.setDeviceMetricsOverride', metrics))
  }

  claimKeys(keys: readonly string[], listener: (key: string) => void): Off {
    this.#keys = keys
    this.#onKey = listener
    this.#tell(['keys', keys])
    return () => {
      if (this.#onKey === listener) this.claimKeys([], () => {})
    }
  }

  /** Says where the page goes next, and gives the address for the browser. */
  expect(url: string): string {
    this.#expected = this.#options.home.toWeb(url)
    this.#loading = true
    this.#isAsked = false
    this.#failure = null
    this.#address = url
    this.#listeners.emit('load-start', undefined)
    return this.#expected
  }

  /** Loads the expected address into the page that is already open. */
  async navigate(webAddress: string): Promise<void> {
    await this.#open().send('Page.navigate', { url: webAddress })
  }

  /** Everything that has to be in place before the first document comes. */
  attach(target: Target): void {
    this.#target = target
    const { bridgeScript, devTools, spellCheck } = this.#options
    const source = pageScript({ bridgeScript, devTools, spellCheck })
    this.#prepared = Promise.all([
      target.send('Page.enable', {}),
      target.send('Inspector.enable', {}),
      this.#link.attach(target),
      target.send('Page.addScriptToEvaluateOnNewDocument', { source }),
    ])
    this.#prepared.catch(() => undefined)
    if (this.#zoom !== 0) this.setZoom(this.#zoom)
    this.#follow(target)
    this.#stopWatching = endWhenStuck(target, () => this.#link.signsOfLife())
  }

  /** The browser's page has ended, alone or with the whole browser; the window may open another one. */
  detach(browserLives: boolean): void {
    this.#target = undefined
    this.#stopWatching()
    this.#loading = false
    if (!browserLives) this.#listeners.emit('gone', 'the browser ended')
  }

  /** Decides a request that the page sends. */
  async requested(request: PageRequest): Promise<void> {
    const { home, icon } = this.#options
    if (request.failure) this.#failure = request.failure
    if (request.forwardAnswer()) return
    if (request.isDocument && (request.isRedirected || !this.#isExpected(request.url))) {
      if (!request.isRedirected) home.refused('navigation', request.url)
      return request.refuse()
    }
    if (request.isDocument) this.#isAsked = true
    // What the browser itself asks for, to have a picture for the window.
    if (new URL(request.url).pathname === '/favicon.ico')
      return request.answer(
        icon ? { status: 200, headers: { 'Content-Type': 'image/png' }, body: icon() } : NOTHING,
      )
    const answer = home.answer(request)
    if (!answer && !home.request(request.url)) return request.refuse()
    // The document must not come before the script that greets it.
    const [given] = await Promise.all([answer, this.#prepared])
    if (given) request.answer(given)
    else request.pass()
  }

  #follow(target: Target): void {
    const isMain = (frame: string): boolean => frame === target.id
    target.on('Page.frameNavigated', ({ frame }) => {
      if (!isMain(frame.id)) return
      if (frame.unreachableUrl) this.#fail(this.#failure ?? (this.#isAsked ? 'Failed' : BLOCKED))
      else this.#moveTo(frame.url + (frame.urlFragment ?? ''))
    })
    target.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (isMain(frameId)) this.#moveTo(url)
    })
    target.on('Page.loadEventFired', () => {
      if (!this.#loading) return
      // In place of an address that a policy forbids stands a page of the browser's own, which nobody was asked for.
      if (!this.#isAsked) return this.#fail(BLOCKED)
      this.#loading = false
      void target.send('Page.resetNavigationHistory', {}).catch(() => undefined)
      this.#listeners.emit('loaded', undefined)
    })
    target.on('Page.frameRequestedNavigation', ({ frameId, url, reason, disposition }) => {
      if (disposition !== 'currentTab') this.#options.home.refused('window', url)
      else if (isMain(frameId)) this.#leaving = { url, reload: reason === 'reload' }
    })
    target.on('Page.frameClearedScheduledNavigation', ({ frameId }) => {
      if (isMain(frameId)) this.#leaving = null
    })
    target.on('Page.windowOpen', ({ url }) => this.#options.home.refused('window', url))
    target.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#mayUnload()
      void target.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined)
    })
    target.on('Inspector.targetCrashed', () => {
      this.#loading = false
      this.#listeners.emit('gone', 'crashed')
    })
  }

  /** Three things ask whether the page may end: our own loading, the page itself, and the user who closes the window. */
  #mayUnload(): boolean {
    if (this.#loading) return true
    const leaving = this.#leaving
    this.#leaving = null
    if (leaving?.reload) {
      this.expect(this.#address)
      return true
    }
    if (leaving) {
      this.#options.home.refused('navigation', leaving.url)
      return false
    }
    const closing = { allow: true }
    this.#listeners.emit('closing', closing)
    return closing.allow
  }

  #heard(news: PageNews): void {
    if (news[0] === 'key') this.#onKey(news[1])
    else if (news[0] === 'painted') this.#listeners.emit('first-paint', undefined)
    else {
      this.#state = news[1]
      this.#listeners.emit('state', news[1])
    }
  }

  #tell(message: ToPage): void {
    if (this.#target) this.#link.tell(this.#target, message)
  }

  #isExpected(url: string): boolean {
    return url === this.#expected?.replace(/#.*/, '')
  }

  #moveTo(webAddress: string): void {
    this.#address = this.#options.home.fromWeb(webAddress)
  }

  #fail(reason: string): void {
    this.#loading = false
    const text = reason.replace(/(?<=[a-z])(?=[A-Z])/g, ' ').toLowerCase()
    this.#listeners.emit('load-failed', { code: reason, text, url: this.#address })
  }

  #open(): Target {
    if (!this.#target) throw new GoneError()
    return this.#target
  }

  /** What a page that has just gone is told doesn't matter. */
  #command(run: (target: Target) => Promise<unknown>): void {
    if (this.#target) run(this.#target).catch(() => undefined)
  }
}
