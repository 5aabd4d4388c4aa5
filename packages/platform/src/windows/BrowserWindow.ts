import type { PageOwner, Target } from '../browser/Browser.ts'
import { GoneError } from '../browser/Connection.ts'
import type { PageRequest } from '../browser/PageRequest.ts'
import type { Colour } from '../browser/protocol.ts'
import { EventListeners } from '../EventListeners.ts'
import { isCancelled } from '../isCancelled.ts'
import type { AppWindow, Cancellable, Off, Rect, WindowOptions } from '../platform.ts'
import { BLOCKED, BrowserPage } from './BrowserPage.ts'
import { badgeScript } from './badgeScript.ts'
import type { ChannelHub } from './ChannelHub.ts'
import type { PageHome } from './PageHome.ts'
import type { SystemTheme } from './SystemTheme.ts'
import type { Look, SystemWindow } from './SystemWindow.ts'
import type { WindowOpener } from './WindowOpener.ts'
import { bringBack, minimise, setBounds } from './windowState.ts'

const FORBIDDEN_PAGE =
  'Your organisation doesn\'t let this browser open Velmora\'s own pages. Install another one, or ask your administrator to allow addresses that end in ".invalid".'

interface WindowEvents {
  close: Cancellable
  closed: undefined
  shown: undefined
  focus: undefined
}

export interface Surroundings {
  readonly opener: WindowOpener
  readonly home: PageHome
  readonly channels: ChannelHub
  readonly theme: SystemTheme
  /** The window that this one asks something about. */
  readonly over?: AppWindow | undefined
}

/**
 * A window of the browser without its controls. It opens with its first page, and again with the next one when the
 * browser ended meanwhile; what was asked of it before holds then, too.
 */
export class BrowserWindow implements AppWindow, PageOwner {
  readonly page: BrowserPage
  readonly devTools: boolean
  readonly #options: WindowOptions
  protected readonly surroundings: Surroundings
  readonly #listeners = new EventListeners<WindowEvents>()
  #target: Target | undefined
  #own: SystemWindow | null = null
  /** Everything that is asked of the open window happens in that order. */
  #steps: Promise<unknown> = Promise.resolve()
  #opening = false
  #destroyed = false
  #measuring = false
  #focused = false
  #shown = false
  /** Until then the window waits outside the screen. */
  #appeared = false
  #placed = false
  #bounds: Rect
  #background: string

  constructor(options: WindowOptions, surroundings: Surroundings) {
    this.devTools = options.devTools
    this.#options = options
    this.surroundings = surroundings
    this.#bounds = { x: 0, y: 0, width: options.width, height: options.height }
    this.#background = options.background
    const { home, channels } = surroundings
    this.page = new BrowserPage({ ...options, home, channels })
    this.page.on('closing', closing => {
      closing.allow = this.#mayClose()
    })
    this.page.on('state', ({ dark, focused }) => this.#notice(dark, focused))
    this.page.on('loaded', () => this.step((target, own) => giveKeys(target, own)))
  }

  async load(url: string): Promise<void> {
    if (this.#destroyed) throw new GoneError()
    const webAddress = this.page.expect(url)
    const outcome = new Promise<void>((resolve, reject) => {
      const offs = [
        this.page.on('loaded', () => settle(resolve)),
        this.page.on('load-failed', ({ code, text }) =>
          settle(() =>
            reject(new Error(code === BLOCKED ? FORBIDDEN_PAGE : `${url} did not load: ${text}.`)),
          ),
        ),
        this.page.on('gone', () => settle(() => reject(new GoneError()))),
        this.on('closed', () => settle(() => reject(new GoneError()))),
      ]
      const settle = (finish: () => void): void => {
        for (const off of offs) off()
        finish()
      }
    })
    outcome.catch(() => undefined)
    if (this.#target) await this.page.navigate(webAddress)
    else if (!this.#opening) await this.#open(webAddress)
    return outcome
  }

  show(focus: boolean): void {
    this.#shown = true
    if (this.#target) this.#bringOut(focus)
    else if (!this.#opening && this.page.address()) void this.load(this.page.address()).catch(() => undefined)
    this.#listeners.emit('shown', undefined)
  }

  hide(): void {
    if (!this.#shown) return
    this.#shown = false
    this.step((target, own) => this.disappear(target, own))
  }

  minimise(): void {
    this.step(minimise)
  }

  destroy(): void {
    if (this.#destroyed) return
    this.#destroyed = true
    // A window that is just opening closes once it is there.
    if (this.#target) this.#target.close()
    else if (!this.#opening) this.#listeners.emit('closed', undefined)
  }

  destroyed(): boolean {
    return this.#destroyed
  }

  visible(): boolean {
    return this.#shown
  }

  focused(): boolean {
    return this.#shown && this.#focused
  }

  focusable(): boolean {
    return true
  }

  alwaysOnTop(): boolean {
    return false
  }

  bounds(): Rect {
    return this.#bounds
  }

  setBounds(bounds: Rect): void {
    this.#bounds = bounds
    this.#placed = true
    // A window that waits outside the screen gets its place when it appears.
    if (this.#shown) this.step((target, own) => this.place(target, own))
  }

  setContentSize(width: number, height: number): void {
    this.#bounds = { ...this.#bounds, width, height }
    this.step(async target => {
      const { windowId } = await target.send('Browser.getWindowForTarget', {})
      await target.send('Browser.setContentsSize', { windowId, width, height })
    })
  }

  setBackground(colour: string): void {
    this.#background = colour
    this.step(target => paintBackground(target, colour))
  }

  /** The title bar is the system's own here, and keeps the system's colours. */
  setCaption(): void {}

  setBadge(png: Uint8Array | null, text: string): void {
    const { icon } = this.#options
    this.step(async (_target, own) => {
      const isShown = await own?.setBadge(png, text)
      if (!isShown && icon) await this.page.run(badgeScript(icon(), png))
    })
  }

  /** Only strips let clicks through. */
  clicksPassThrough(_on: boolean, _forwardMoves: boolean): void {}

  on<E extends keyof WindowEvents>(event: E, listener: (value: WindowEvents[E]) => void): Off {
    return this.#listeners.on(event, listener)
  }

  attach(target: Target): void {
    this.#target = target
    this.page.attach(target)
    const forced = this.surroundings.theme.forced()
    const features = forced ? [{ name: 'prefers-color-scheme', value: forced }] : []
    if (forced) this.step(() => target.send('Emulation.setEmulatedMedia', { features }))
    this.step(() => paintBackground(target, this.#background))
  }

  requested(request: PageRequest): Promise<void> {
    return this.page.requested(request)
  }

  ended(browserLives: boolean): void {
    this.#target = undefined
    this.#own = null
    this.#steps = Promise.resolve()
    this.#measuring = false
    this.#appeared = false
    this.#focused = false
    this.page.detach(browserLives)
    // The browser closes the window of a crashed page without asking. It opens again when it is wanted.
    if (!this.#destroyed && (!browserLives || !this.#mayClose())) return
    this.#destroyed = true
    this.#listeners.emit('closed', undefined)
  }

  #mayClose(): boolean {
    return !isCancelled(request => this.#listeners.emit('close', request))
  }

  async #open(webAddress: string): Promise<void> {
    this.#opening = true
    try {
      this.#own = await this.surroundings.opener.open(webAddress, this)
    } catch (error) {
      this.page.detach(true)
      throw error
    } finally {
      this.#opening = false
    }
    const { width, height } = this.#bounds
    this.step(target => setBounds(target, { width, height }))
    if (this.#shown) this.#bringOut(true)
    if (this.#destroyed) this.#target?.close()
  }

  #bringOut(focus: boolean): void {
    this.step(async (target, own) => {
      await this.appear(target, own, focus)
      this.#appeared = true
    })
  }

  protected async appear(target: Target, own: SystemWindow | null, focus: boolean): Promise<void> {
    if (this.#placed) await this.place(target, own)
    await own?.appear(this.#look(), focus)
    await bringBack(target)
    if (!focus) return
    await own?.activate()
    await target.send('Page.bringToFront', {})
  }

  /** Minimised, the page knows that nobody sees it, and rests. */
  protected async disappear(target: Target, own: SystemWindow | null): Promise<void> {
    await minimise(target)
    await own?.leaveTaskbar()
  }

  protected async place(target: Target, _own: SystemWindow | null): Promise<void> {
    const { x: left, y: top, width, height } = this.#bounds
    await setBounds(target, { left, top, width, height })
  }

  #look(): Look {
    const { resizable = true, minWidth = 0, minHeight = 0 } = this.#options
    const { ratio } = this.page.state()
    const { over } = this.surroundings
    return {
      resizable,
      minimum: [minWidth * ratio, minHeight * ratio],
      over: over instanceof BrowserWindow && over.visible() ? over.#own : null,
      placed: this.#placed,
    }
  }

  #notice(dark: boolean, focused: boolean): void {
    this.surroundings.theme.saw(dark)
    if (focused && !this.#focused) this.#listeners.emit('focus', undefined)
    this.#focused = focused
    // Nobody moves a strip.
    if (this.#measuring || this.alwaysOnTop()) return
    this.#measuring = true
    const known = this.#bounds
    this.step(async target => {
      this.#measuring = false
      const { bounds } = await target.send('Browser.getWindowForTarget', {})
      const { left: x = 0, top: y = 0, width = 0, height = 0 } = bounds
      // What is asked for meanwhile counts more than where the window still is.
      if (this.#appeared && this.#bounds === known && bounds.windowState === 'normal')
        this.#bounds = { x, y, width, height }
    })
  }

  /** A window that closes meanwhile needs none of it. */
  protected step(run: (target: Target, own: SystemWindow | null) => Promise<unknown> | undefined): void {
    const target = this.#target
    if (!target) return
    this.#steps = this.#steps.then(() => run(target, this.#own)).catch(() => undefined)
  }
}

/** A page that replaces a crashed one doesn't hear keys by itself, although its window has the focus. */
async function giveKeys(target: Target, own: SystemWindow | null): Promise<void> {
  if (await own?.isActive()) await target.send('Page.bringToFront', {})
}

/** What shows where the page has painted nothing yet. */
function paintBackground(target: Target, colour: string): Promise<unknown> {
  const [r = 255, g = 255, b = 255] = Buffer.from(colour.slice(1), 'hex')
  const color: Colour = { r, g, b }
  return target.send('Emulation.setDefaultBackgroundColorOverride', { color })
}
