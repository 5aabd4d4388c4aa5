import { randomBytes } from 'node:crypto'
import { createServer, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import { type JsonRecord, parseRecord } from '@velmora/ground'
import type { GateLine as Address } from './gate/askDoor.ts'

/** Long enough to ask rarely, and short enough for every clock between two programs. */
const PATIENCE_MS = 60_000

/** Lets the gate in the automation server ask. It hears only who knows its key, on this computer. */
export class GateLine {
  readonly #hear: (said: JsonRecord) => unknown
  readonly #key = randomBytes(24).toString('hex')
  #server: Promise<Server> | undefined

  /** An answer may take hours. Until then, the gate hears that it has to wait. */
  constructor(hear: (said: JsonRecord) => unknown) {
    this.#hear = hear
  }

  async address(): Promise<Address> {
    this.#server ??= this.#listen()
    const { port } = (await this.#server).address() as AddressInfo
    return { url: `http://127.0.0.1:${port}/`, key: this.#key }
  }

  async close(): Promise<void> {
    const server = await this.#server
    this.#server = undefined
    server?.closeAllConnections()
    server?.close()
  }

  #listen(): Promise<Server> {
    const server = createServer(async (request, response) => {
      const isKnown = request.method === 'POST' && request.headers.authorization === this.#key
      const said = isKnown ? parseRecord(await text(request).catch(() => '')) : undefined
      if (said) await this.#answer(said, response)
      else response.writeHead(403).end()
    })
    server.unref()
    return new Promise((resolve, reject) => {
      server.once('error', reject)
      server.listen(0, '127.0.0.1', () => resolve(server))
    })
  }

  async #answer(said: JsonRecord, response: ServerResponse): Promise<void> {
    let timer: NodeJS.Timeout | undefined
    const late = new Promise(resolve => {
      timer = setTimeout(resolve, PATIENCE_MS, { decision: 'wait' }).unref()
    })
    try {
      const answer = await Promise.race([this.#hear(said), late])
      response.end(JSON.stringify(answer ?? null))
    } finally {
      clearTimeout(timer)
      // Whoever asked doesn't wait for an answer that failed.
      if (!response.writableEnded) response.destroy()
    }
  }
}
