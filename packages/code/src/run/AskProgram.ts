import { randomBytes, randomUUID } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { createServer, type Server, type Socket } from 'node:net'
import { dirname } from 'node:path'
import { eachLine, ifPresent, textIn } from '@velmora/ground'
import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import type { RunQuestion } from '../types/index.ts'

const MAX_QUESTION = 4_000
/** Longer than any message; some hold all that is committed. */
export const MAX_DRAFT = 2_000_000

/** The way in which the programs of one command ask the user. */
export interface Asking {
  /** What leads git and ssh here for names, passwords and unknown keys. */
  readonly env: NodeJS.ProcessEnv
  /** The command by which git has a text written. */
  readonly editor: string
  /** Null refuses. */
  answer(id: string, text: string | null): void
  /** Whoever still asks gets no answer. */
  end(): void
}

type Request = Omit<RunQuestion, 'id'>

interface Asked {
  readonly question: RunQuestion
  readonly socket: Socket
}

/**
 * Lets git and ssh ask where they have no terminal. Both then start a program of the user's choice with the question,
 * and git another one for longer texts. This program is both: it passes the question on to here, and the answer back. Of
 * that, nothing is written but a text for git, into the file that git has named.
 */
export class AskProgram {
  readonly #file: string
  /** Who hears of a question, by the key that only the programs of that command know. */
  readonly #listeners = new Map<string, (socket: Socket, request: Request) => void>()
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
    this.#listeners.set(key, (socket, request) => {
      const asked = { question: { id: randomUUID(), ...request }, socket }
      waiting.push(asked)
      if (waiting.length === 1) tellFirst()
      socket.on('close', () => {
        const at = waiting.indexOf(asked)
        waiting.splice(at, 1)
        if (at === 0) tellFirst()
      })
    })
    const { SSH_ASKPASS, GIT_EDITOR } = process.env
    return {
      env: {
        VELMORA_ASK: `${port} ${key}`,
        // The user's own may know the answers. This is the last that git asks, so another one in its settings counts too.
        ...(!SSH_ASKPASS && { SSH_ASKPASS: this.#file, SSH_ASKPASS_REQUIRE: 'force' }),
      },
      editor: GIT_EDITOR || `${quoted(this.#file)} text`,
      answer(id, text) {
        const [asked] = waiting
        if (asked?.question.id !== id) return
        if (text === null) asked.socket.destroy()
        else asked.socket.end(JSON.stringify(text))
      },
      end: () => {
        this.#listeners.delete(key)
        for (const { socket } of waiting) socket.destroy()
      },
    }
  }

  async #listen(): Promise<number> {
    // Asked each time, since something may have cleared it away. One that runs can't be written.
    if ((await ifPresent(readFile(this.#file, 'utf8'))) !== PROGRAM) {
      await mkdir(dirname(this.#file), { recursive: true })
      await writeFile(this.#file, PROGRAM, { mode: 0o700 })
    }
    this.#server ??= listen(socket => this.#hear(socket))
    const address = (await this.#server).address()
    return typeof address === 'object' && address ? address.port : 0
  }

  #hear(socket: Socket): void {
    socket.on('error', () => socket.destroy())
    let isHeard = false
    eachLine(socket, line => {
      const sent = parseRecord(line) ?? {}
      const hear = this.#listeners.get(textIn(sent, 'key'))
      const request = requestIn(sent)
      if (!hear || !request || isHeard) return socket.destroy()
      isHeard = true
      hear(socket, request)
    })
  }
}

function requestIn({ question, draft }: JsonRecord): Request | undefined {
  if (typeof draft === 'string') {
    if (draft.length > MAX_DRAFT) return undefined
    return { text: 'Git waits for the text below.', hidden: false, draft }
  }
  if (typeof question !== 'string') return undefined
  return { text: question.slice(0, MAX_QUESTION), hidden: !IS_NO_SECRET.test(question), draft: null }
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

const quoted = (path: string) => `'${path.replaceAll("'", "'\\''")}'`

const ASK = `
const { readFileSync, writeFileSync } = require("node:fs")
const [port, key] = process.env.VELMORA_ASK.split(" ")
const [, question, file] = process.argv
const draft = file === undefined ? undefined : readFileSync(file, "utf8")
const socket = require("node:net").connect(Number(port), "127.0.0.1")
socket.write(JSON.stringify({ key, question, draft }) + "\\n")
let answer = ""
socket.setEncoding("utf8")
socket.on("data", piece => { answer += piece })
socket.on("error", () => {})
socket.on("close", () => {
  if (answer === "") process.exitCode = 1
  else if (file === undefined) process.stdout.write(JSON.parse(answer) + "\\n")
  else writeFileSync(file, JSON.parse(answer))
})
`

/** A script, which git can start on every system. */
const PROGRAM = `#!/bin/sh
unset NODE_OPTIONS
exec ${quoted(process.execPath)} -e '${ASK}' -- "$@"
`
