/** Fires with the caller's signal, or when a server was silent for too long. */
export class StallGuard {
  readonly #controller = new AbortController()
  readonly #caller: AbortSignal
  readonly #timer: NodeJS.Timeout
  readonly #stop = () => this.#controller.abort(this.#caller.reason)
  stalled = false

  constructor(caller: AbortSignal, stallMs: number) {
    this.#caller = caller
    this.#timer = setTimeout(() => {
      this.stalled = true
      this.#controller.abort()
    }, stallMs)
    if (caller.aborted) this.#stop()
    else caller.addEventListener('abort', this.#stop)
  }

  get signal(): AbortSignal {
    return this.#controller.signal
  }

  /** The server sent something. */
  heard(): void {
    this.#timer.refresh()
  }

  release(): void {
    clearTimeout(this.#timer)
    this.#caller.removeEventListener('abort', this.#stop)
  }
}
