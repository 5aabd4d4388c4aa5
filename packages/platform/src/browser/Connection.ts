import type { Readable, Writable } from 'node:stream'
import type { Off } from '../platform.ts'
import type { Commands, Events } from './protocol.ts'

/** Thrown by every command that the browser, or the page it was for, did not live to answer. */
export class GoneError extends Error {
  constructor() {
    super('The window has been closed.')
  }
}

interface Waiting {
  readonly session: string
  resolve(result: never): void
  reject(error: Error): void
}

interface Message {
  readonly id?: number
  readonly method?: keyof Events
  readonly params?: never
  readonly result?: never
  readonly error?: { readonly message: string }
  readonly sessionId?: string
}

/** The two ends of the browser's pipe: messages are JSON texts with a zero byte after each. */
export class Connection {
  readonly #toBrowser: Writable
  readonly #waiting = new Map<number, Waiting>()
  readonly #listeners = new Map<string, Set<(params: never) => void>>()
  #pieces: Buffer[] = []
  #lastId = 0
  #open = true

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.#toBrowser = toBrowser
    toBrowser.on('error', () => this.close())
    fromBrowser.on('error', () => this.close())
    fromBrowser.on('data', (piece: Buffer) => this.#read(piece))
  }

  /** Without a session the command is for the browser itself. */
  send<M extends keyof Commands>(method: M, params: Commands[M][0], session = ''): Promise<Commands[M][1]> {
    return new Promise((resolve, reject) => {
      if (!this.#open) return reject(new GoneError())
      const id = ++this.#lastId
      this.#waiting.set(id, { session, resolve, reject })
      const message = { id, method, params, ...(session && { sessionId: session }) }
      this.#toBrowser.write(`${JSON.stringify(message)}\0`)
    })
  }

  on<E extends keyof Events>(event: E, listener: (params: Events[E]) => void, session = ''): Off {
    const key = session + event
    const listeners = this.#listeners.get(key) ?? new Set()
    this.#listeners.set(key, listeners.add(listener))
    return () => listeners.delete(listener)
  }

  /** Ends every command that still waits in a session, and its listeners. */
  endSession(session: string): void {
    for (const [id, waiting] of this.#waiting) {
      if (waiting.session !== session) continue
      this.#waiting.delete(id)
      waiting.reject(new GoneError())
    }
    for (const key of this.#listeners.keys()) if (key.startsWith(session)) this.#listeners.delete(key)
  }

  close(): void {
    if (!this.#open) return
    this.#open = false
    for (const { reject } of this.#waiting.values()) reject(new GoneError())
    this.#waiting.clear()
  }

  #read(piece: Buffer): void {
    let start = 0
    for (let end = piece.indexOf(0); end !== -1; end = piece.indexOf(0, start)) {
      this.#pieces.push(piece.subarray(start, end))
      const text = Buffer.concat(this.#pieces).toString()
      this.#pieces = []
      start = end + 1
      this.#receive(JSON.parse(text))
    }
    if (start < piece.length) this.#pieces.push(piece.subarray(start))
  }

  #receive({ id, method, params, result, error, sessionId = '' }: Message): void {
    if (id === undefined) {
      for (const listener of this.#listeners.get(sessionId + method) ?? []) listener(params as never)
      return
    }
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    if (error) waiting?.reject(new Error(error.message))
    else waiting?.resolve(result as never)
  }
}
