import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { once } from 'node:events'
import { eachLine, type Json, type JsonRecord, parseRecord, scrubEnv, within } from '@velmora/ground'

/** A failure that the helper told, or that the helper itself had. */
export class HelperError extends Error {
  override readonly name = 'HelperError'
  readonly code: string

  constructor(message: string, code: string) {
    super(message)
    this.code = code
  }
}

export interface CallOptions {
  readonly signal?: AbortSignal
  readonly timeoutMs?: number
}

/** One line of what the helper reads. */
interface HelperRequest {
  readonly id: string
  readonly method: string
  readonly params: JsonRecord
}

interface Waiting {
  readonly helper: ChildProcessWithoutNullStreams
  readonly resolve: (result: Json) => void
  readonly reject: (error: Error) => void
}

const DEFAULT_TIMEOUT_MS = 30_000
const STOP_MS = 2_000
const LAST_OUTPUT_MS = 500
const MAX_ERROR_LINES = 100
const MAX_ERROR_LINE = 500

/**
 * One desktop helper process, started by the first call and again by the next one after it ended. It takes and gives
 * JSON in lines. What it launched for the user outlives it, so only the process itself is ever ended.
 */
export class HelperClient {
  readonly #program: string
  #helper: ChildProcessWithoutNullStreams | null = null
  readonly #waiting = new Map<string, Waiting>()
  readonly #errorLines: string[] = []
  #lastId = 0

  constructor(program: string) {
    this.#program = program
  }

  get running(): boolean {
    return this.#helper !== null
  }

  /** The last lines that the helper wrote to its error output. */
  stderr(): readonly string[] {
    return [...this.#errorLines]
  }

  async call(
    method: string,
    params: JsonRecord = {},
    { signal, timeoutMs = DEFAULT_TIMEOUT_MS }: CallOptions = {},
  ): Promise<Json> {
    const helper = this.#helper ?? this.#start()
    const id = this.#nextId()
    signal?.throwIfAborted()
    // The call still waits for its answer: it says what the helper did until then.
    const cancel = (): void => this.cancel(id)
    const answer = new Promise<Json>((resolve, reject) => this.#waiting.set(id, { helper, resolve, reject }))
    const timer = setTimeout(() => {
      const late = new HelperError(`The desktop helper did not answer "${method}" in time.`, 'timeout')
      this.#take(id)?.reject(late)
      this.cancel(id)
    }, timeoutMs)
    signal?.addEventListener('abort', cancel, { once: true })
    write(helper, { id, method, params })
    try {
      return await answer
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', cancel)
    }
  }

  /** Asks the helper to abandon an earlier request. */
  cancel(target: string): void {
    if (this.#helper) write(this.#helper, { id: this.#nextId(), method: 'cancel', params: { target } })
  }

  async stop(): Promise<void> {
    const helper = this.#helper
    if (!helper) return
    this.#helper = null
    const exited = once(helper, 'exit')
    helper.stdin.end()
    if ((await within(exited, STOP_MS)) === 'timeout') helper.kill('SIGKILL')
  }

  #start(): ChildProcessWithoutNullStreams {
    const helper = spawn(this.#program, [], { env: scrubEnv(process.env), windowsHide: true })
    this.#helper = helper
    const forget = (): void => {
      if (this.#helper === helper) this.#helper = null
    }
    helper.on('error', forget)
    // Writing to a helper that is ending fails; that it ended is heard below.
    helper.stdin.on('error', () => {})
    eachLine(helper.stdout, line => this.#hear(line))
    eachLine(helper.stderr, line => this.#note(line))
    const closed = once(helper, 'close').catch(() => {})
    helper.once('exit', async () => {
      forget()
      // Its last answers may still be on their way, and a program that it launched may hold its output open.
      await within(closed, LAST_OUTPUT_MS)
      for (const [id, waiting] of this.#waiting)
        if (waiting.helper === helper)
          this.#take(id)?.reject(new HelperError('The desktop helper exited unexpectedly.', 'helper_exited'))
    })
    return helper
  }

  #hear(line: string): void {
    const answer = parseRecord(line)
    const waiting = answer && this.#take(String(answer.id))
    if (!waiting) return
    const { ok, result = null, error = 'Desktop helper error.', code = 'error' } = answer
    if (ok === true) waiting.resolve(result)
    else waiting.reject(new HelperError(String(error), String(code)))
  }

  #take(id: string): Waiting | undefined {
    const waiting = this.#waiting.get(id)
    this.#waiting.delete(id)
    return waiting
  }

  #note(line: string): void {
    if (line.trim() === '') return
    this.#errorLines.push(line.slice(0, MAX_ERROR_LINE))
    if (this.#errorLines.length > MAX_ERROR_LINES) this.#errorLines.shift()
  }

  #nextId(): string {
    return String(++this.#lastId)
  }
}

function write(helper: ChildProcessWithoutNullStreams, request: HelperRequest): void {
  helper.stdin.write(`${JSON.stringify(request)}\n`)
}
