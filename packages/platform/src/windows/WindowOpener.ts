import type { Browser, PageOwner } from '../browser/Browser.ts'
import type { XWindow } from './XWindow.ts'
import type { XWindows } from './XWindows.ts'

/** Opens one window after the other, so that each is recognised when it comes. */
export class WindowOpener {
  readonly #browser: Browser
  readonly #xWindows: XWindows
  #last: Promise<unknown> = Promise.resolve()

  constructor(browser: Browser, xWindows: XWindows) {
    this.#browser = browser
    this.#xWindows = xWindows
  }

  hasXDisplay(): Promise<boolean> {
    return this.#xWindows.isAvailable()
  }

  /** Resolves to the window on the X11 display, or to null where there is none. */
  open(webAddress: string, owner: PageOwner): Promise<XWindow | null> {
    const { hostname } = new URL(webAddress)
    const opening = this.#last.then(() =>
      this.#xWindows.claim(hostname, () => this.#browser.open(webAddress, owner)),
    )
    this.#last = opening.catch(() => undefined)
    return opening
  }
}
