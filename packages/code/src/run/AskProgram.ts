import { randomBytes, randomUUID } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { createServer, type Server, type Socket } from 'node:net'
import { dirname } from 'node:path'
import { eachLine, textIn } from '@velmora/ground'
import { parseRecord } from '@velmora/ground/json'
import type { RunQuestion } from '../types/index.ts'

const MAX_QUESTION = 4_000

/** The way in which the programs of one command ask the user. */
export interface Asking {
  /** What leads the programs here. */
  readonly env: NodeJS.ProcessEnv
  answer(id: string, text: string): void
  /** Whoever still asks gets no answer. */
  end(): void
}

interface Asked {
  readonly question: RunQuestion
  readonly socket: Socket
}

/**
 * Lets git and ssh ask for names, passwords and unknown keys where they have no terminal. Both then start a program of
 * the user's choice with the question, and read what it prints. This one passes the question on to here, and the answer
 * back; it is written nowhere.
 */
export class AskProgram {
  readonly #file: string
  /** Who hears of a question, by the key that only the programs of that command know. */
  readonly #listeners = new Map<string, (socket: Socket, text: string) => void>()
  #server: Promise<Server> | undefined

  /** The program is written to the file when it is first needed. */
  constructor(file: string) {
    this.#file = file
  }

  /** `tell` hears one question after another, and null once there is none. */
  async open(tell: (question: RunQuestion | null) => void): Promise<Asking> {
    const port = await this.#listen()
    const key = randomBytes(16).toString('hex')
    const waiting: Asked[] = []
    const tellFirst = () => tell(waiting[0]?.question ?? null)
    this.#listeners.set(key, (socket, text) => {
      const asked = { question: { id: randomUUID(), text, hidden: !IS_NO_SECRET.test(text) }, socket }
      waiting.push(asked)
      if (waiting.length === 1) tellFirst()
      socket.on('close', () => {
        const at = waiting.indexOf(asked)
        waiting.splice(at, 1)
        if (at === 0) tellFirst()
      })
    })
    return {
      // It is the last that git asks: whatever the user has chosen for it comes before.
      env: { SSH_ASKPASS: this.#file, SSH_ASKPASS_REQUIRE: 'force', VELMORA_ASK: `${port} ${key}` },
      answer(id, text) {
        const [asked] = waiting
        if (asked?.question.id === id) asked.socket.end(`${text}\n`)
      },
      end: () => {
        this.#listeners.delete(key)
        for (const { socket } of waiting) socket.destroy()
      },
    }
  }

  close(): void {
    void this.#server?.then(
      server => server.close(),
      () => {},
    )
  }

  async #listen(): Promise<number> {
    await mkdir(dirname(this.#file), { recursive: true })
    // Each time, since something may have cleared it away.
    await writeFile(this.#file, PROGRAM, { mode: 0o700 })
    this.#server ??= listen(socket => this.#hear(socket))
    const address = (await this.#server).address()
    return typeof address === 'object' && address ? address.port : 0
  }

  #hear(socket: Socket): void {
    socket.on('error', () => socket.destroy())
    let isHeard = false
    eachLine(socket, line => {
      const request = parseRecord(line) ?? {}
      const hear = this.#listeners.get(textIn(request, 'key'))
      if (!hear || isHeard) return socket.destroy()
      isHeard = true
      hear(socket, textIn(request, 'question').slice(0, MAX_QUESTION))
    })
  }
}

/** All else may be one. */
const IS_NO_SECRET = /^Username for |\(yes\/no|'yes'/

function listen(hear: (socket: Socket) => void): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer(hear)
    server.on('error', reject)
    server.listen(0, '127.0.0.1', () => resolve(server))
    server.unref()
  })
}

const ASK = `
const [port, key] = process.env.VELMORA_ASK.split(" ")
const socket = require("node:net").connect(Number(port), "127.0.0.1")
socket.write(JSON.stringify({ key, question: process.argv[1] }) + "\\n")
process.exitCode = 1
socket.on("data", answer => { process.exitCode = 0; process.stdout.write(answer) })
socket.on("error", () => {})
`

/** A script, which git can start on every system. */
const PROGRAM = `#!/bin/sh
unset NODE_OPTIONS
exec '${process.execPath.replaceAll("'", "'\\''")}' -e '${ASK}' -- "$1"
`
