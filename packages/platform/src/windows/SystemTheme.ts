import { EventListeners } from '../EventListeners.ts'
import type { Off, Theme } from '../platform.ts'

/** The desktop's light or dark theme, as its pages see it: nobody else can tell on every system. */
export class SystemTheme implements Theme {
  readonly #listeners = new EventListeners<{ change: undefined }>()
  #dark = false
  #forced: 'light' | 'dark' | null = null

  dark(): boolean {
    return this.#dark
  }

  /** What pages are told instead of the desktop's theme. */
  forced(): 'light' | 'dark' | null {
    return this.#forced
  }

  force(theme: 'light' | 'dark'): void {
    this.#forced = theme
    this.saw(theme === 'dark')
  }

  onChange(listener: () => void): Off {
    return this.#listeners.on('change', listener)
  }

  saw(dark: boolean): void {
    if (dark === this.#dark) return
    this.#dark = dark
    this.#listeners.emit('change', undefined)
  }
}
