import { readFileSync } from 'node:fs'
import type { Logger } from '@velmora/ground'
import type { AppWindow, Host, Off, Platform, Rect, Screen, Sender } from '@velmora/platform'
import {
  INDICATOR_IDS,
  INTERACTIVE_CHANNEL,
  type IndicatorState,
  STATE_CHANNEL,
  STOP_CHANNEL,
} from '../../shared/indicator.ts'
import type { AppPaths } from '../start/paths.ts'
import { appUrl } from './protocol.ts'

const WIDTH = 600
const HEIGHT = 46
const TOP_GAP = 10
const SIDE_GAP = 16
const RETURN_AFTER_MS = 1000

export interface IndicatorSnapshot {
  readonly visible: boolean
  readonly title: string | null
  readonly bounds: Rect
  readonly focusable: boolean
  readonly alwaysOnTop: boolean
  readonly clickThrough: boolean
}

/** What the strip's page shows. */
export interface IndicatorRendering {
  readonly title: string | null
  readonly shortcut: string | null
  readonly stopButton: boolean
}

interface Collaborators {
  readonly platform: Pick<Platform, 'createWindow' | 'channels' | 'screens'> & {
    readonly host: Pick<Host, 'installed'>
  }
  readonly paths: Pick<AppPaths, 'indicatorBridgeScript'>
  readonly log: Logger
  readonly onStop: () => void
}

/** The strip at the top of the screen while a task holds the mouse and keyboard. Clicks beside Stop pass through. */
export class ControlIndicator {
  readonly #with: Collaborators
  readonly #releases: readonly Off[]
  #window: AppWindow | undefined
  #loaded = false
  #state: IndicatorState | null = null
  #clickThrough = true

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
    const { channels } = collaborators.platform
    this.#releases = [
      channels.answer(STOP_CHANNEL, from => {
        if (!this.#isOwnPage(from)) return false
        collaborators.onStop()
        return true
      }),
      channels.listen(INTERACTIVE_CHANNEL, (from, interactive) => {
        if (typeof interactive !== 'boolean' || !this.#isOwnPage(from) || !this.#window?.visible()) return
        this.#passClicks(!interactive)
      }),
    ]
  }

  async show(state: IndicatorState): Promise<void> {
    this.#state = state
    const window = this.#ensure()
    if (this.#loaded) window.page.push(STATE_CHANNEL, state)
    const screens = await this.#with.platform.screens()
    // The task may have given the mouse back meanwhile.
    if (this.#state === null || window.destroyed()) return
    const primary = screens.find(screen => screen.primary)
    if (primary) window.setBounds(stripBounds(primary))
    if (window.visible()) return
    this.#passClicks(true)
    window.show(false)
  }

  hide(): void {
    this.#state = null
    if (!this.#window) return
    this.#window.hide()
    this.#passClicks(true)
  }

  snapshot(): IndicatorSnapshot | null {
    const window = this.#window
    if (!window) return null
    return {
      visible: window.visible(),
      title: this.#state?.title ?? null,
      bounds: window.bounds(),
      focusable: window.focusable(),
      alwaysOnTop: window.alwaysOnTop(),
      clickThrough: this.#clickThrough,
    }
  }

  async rendered(): Promise<IndicatorRendering | null> {
    if (!this.#window || !this.#loaded) return null
    return (await this.#window.page.run(READ_PAGE)) as IndicatorRendering
  }

  destroy(): void {
    for (const release of this.#releases) release()
    this.#state = null
    this.#window?.destroy()
    this.#window = undefined
  }

  #ensure(): AppWindow {
    if (this.#window) return this.#window
    const { platform, paths, log } = this.#with
    const window = platform.createWindow({
      title: 'Velmora control indicator',
      width: WIDTH,
      height: HEIGHT,
      background: '#111111',
      bridgeScript: readFileSync(paths.indicatorBridgeScript, 'utf8'),
      devTools: !platform.host.installed,
      spellCheck: false,
      // It never takes the keyboard from the task.
      frame: 'none',
      resizable: false,
    })
    this.#window = window
    this.#passClicks(true)
    window.page.on('loaded', () => {
      this.#loaded = true
      if (this.#state) window.page.push(STATE_CHANNEL, this.#state)
    })
    window.page.on('gone', () => window.destroy())
    window.on('closed', () => {
      if (this.#window !== window) return
      this.#window = undefined
      this.#loaded = false
      // While a task has the mouse, the user must be able to see and stop it.
      setTimeout(() => this.#state && this.show(this.#state), RETURN_AFTER_MS).unref()
    })
    window.load(appUrl('indicator.html')).catch(error => log.error('indicator page failed to load', error))
    return window
  }

  #isOwnPage({ page }: Sender): boolean {
    return page === this.#window?.page.id
  }

  /** The page is still told where the pointer is, so that it can ask for clicks when it is over Stop. */
  #passClicks(on: boolean): void {
    this.#clickThrough = on
    this.#window?.clicksPassThrough(on, true)
  }
}

/** At the top centre of a screen, in the units of windows. */
export function stripBounds({ workArea, scale }: Pick<Screen, 'workArea' | 'scale'>): Rect {
  const area = { x: workArea.x / scale, y: workArea.y / scale, width: workArea.width / scale }
  const width = Math.min(WIDTH, Math.round(area.width) - 2 * SIDE_GAP)
  return {
    x: Math.round(area.x + (area.width - width) / 2),
    y: Math.round(area.y) + TOP_GAP,
    width,
    height: HEIGHT,
  }
}

const READ_PAGE = `(() => {
  const element = id => document.getElementById(id)
  const shortcut = element(${JSON.stringify(INDICATOR_IDS.shortcut)})
  return {
    title: element(${JSON.stringify(INDICATOR_IDS.title)})?.textContent ?? null,
    shortcut: shortcut?.checkVisibility() ? shortcut.textContent : null,
    stopButton: element(${JSON.stringify(INDICATOR_IDS.stop)}) instanceof HTMLButtonElement,
  }
})()`
