import type { AppWindow, Off, Rect } from '@velmora/platform'

/** A window without a screen: it remembers what was asked of it, and the test speaks for the user and the page. */
export class FakeWindow implements AppWindow {
  readonly loaded: string[] = []
  readonly pushed: { readonly channel: string; readonly value: unknown }[] = []
  state: 'hidden' | 'shown' | 'minimised' | 'destroyed' = 'hidden'
  passesClicks = false
  hasUnsaved = false
  #bounds: Rect = { x: 0, y: 0, width: 0, height: 0 }
  readonly #listeners = new Map<string, Set<(value: never) => void>>()

  readonly page = {
    id: 'page-1',
    address: () => this.loaded.at(-1) ?? '',
    loading: () => false,
    push: (channel: string, value: unknown) => void this.pushed.push({ channel, value }),
    run: async () => undefined,
    mayUnload: async () => !this.hasUnsaved,
    capture: async () => new Uint8Array(),
    zoom: () => 0,
    setZoom: () => {},
    on: (event: string, listener: (value: never) => void) => this.on(event, listener),
    claimKeys: () => () => {},
  }

  /** Says that something happened to the window or its page. */
  emit(event: string, value?: unknown): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(value as never)
  }

  /** Presses the window's close button. True when the window stays. */
  pressClose(): boolean {
    let cancelled = false
    this.emit('close', { cancel: () => (cancelled = true) })
    return cancelled
  }

  on(event: string, listener: (value: never) => void): Off {
    const listeners = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  async load(url: string): Promise<void> {
    this.loaded.push(url)
    this.emit('load-start')
    this.emit('loaded')
  }

  show(): void {
    this.state = 'shown'
  }

  hide(): void {
    this.state = 'hidden'
  }

  minimise(): void {
    this.state = 'minimised'
  }

  destroy(): void {
    this.state = 'destroyed'
  }

  setBounds(bounds: Rect): void {
    this.#bounds = bounds
  }

  clicksPassThrough(on: boolean): void {
    this.passesClicks = on
  }

  bounds = () => this.#bounds
  destroyed = () => this.state === 'destroyed'
  visible = () => this.state === 'shown'
  focused = () => this.state === 'shown'
  focusable = () => true
  alwaysOnTop = () => false
  setContentSize = () => {}
  setBackground = () => {}
  setCaption = () => {}
  setBadge = () => {}
}
