import type { Channels, Off, Sender } from '../platform.ts'

type Handler = (from: Sender, ...args: readonly unknown[]) => unknown

/** Hands what pages send to whoever answers or listens on its channel. */
export class ChannelHub implements Channels {
  readonly #answering = new Map<string, Handler>()
  readonly #listening = new Map<string, Set<Handler>>()

  answer(name: string, handler: Handler): Off {
    if (this.#answering.has(name)) throw new Error(`The channel ${name} already has a handler.`)
    this.#answering.set(name, handler)
    return () => {
      if (this.#answering.get(name) === handler) this.#answering.delete(name)
    }
  }

  listen(name: string, handler: Handler): Off {
    const handlers = this.#listening.get(name) ?? new Set()
    this.#listening.set(name, handlers.add(handler))
    return () => handlers.delete(handler)
  }

  async request(name: string, from: Sender, args: readonly unknown[]): Promise<unknown> {
    const handler = this.#answering.get(name)
    if (!handler) throw new Error(`Nothing answers on the channel ${name}.`)
    return handler(from, ...args)
  }

  send(name: string, from: Sender, args: readonly unknown[]): void {
    for (const handler of [...(this.#listening.get(name) ?? [])]) handler(from, ...args)
  }
}
