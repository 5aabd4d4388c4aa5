import { Queue } from '@velmora/ground'
import type { Browser, PageOwner } from '../browser/Browser.ts'
import type { SystemWindow, SystemWindows } from './SystemWindow.ts'

/** Opens one window after the other, so that each is recognised when it comes. */
export class WindowOpener {
  readonly #browser: Browser
  readonly #windows: SystemWindows
  readonly #openings = new Queue()

  constructor(browser: Browser, windows: SystemWindows) {
    this.#browser = browser
    this.#windows = windows
  }

  /** Whether windows can be more than the browser makes them. */
  ownsWindows(): Promise<boolean> {
    return this.#windows.isAvailable()
  }

  /** Resolves to the window as the desktop has it, or to null where that can't be had. */
  open(webAddress: string, owner: PageOwner): Promise<SystemWindow | null> {
    const { hostname } = new URL(webAddress)
    return this.#openings.run(() =>
      this.#windows.claim(hostname, () => this.#browser.open(webAddress, owner)),
    )
  }
}
