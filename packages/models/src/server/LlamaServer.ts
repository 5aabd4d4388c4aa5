import { randomBytes } from 'node:crypto'
import { dirname } from 'node:path'
import type { LocalEndpoint } from '@velmora/core/types'
import {
  ChildProgram,
  Listeners,
  messageOf,
  Patience,
  type ProgramExit,
  pause,
  scrubEnv,
  within,
} from '@velmora/ground'
import type { MetricsCounters } from '../performance/parseMetrics.ts'
import type { ServerState } from '../types/index.ts'
import { CloseTogether } from './CloseTogether.ts'
import { type ChatChunk, chat, type InferenceRequest } from './chat.ts'
import { EngineError, ServerStopped } from './EngineError.ts'
import { freePort } from './freePort.ts'
import { type LaunchSpec, serverArgs } from './serverArgs.ts'
import { longestSilence, signOfLife } from './signOfLife.ts'

interface LlamaServerOptions {
  readonly serverPath: string
  /** A program began or ended to use the model's file. */
  readonly onLoaded?: (spec: LaunchSpec, loaded: boolean) => void
  readonly readyTimeoutMs?: number
  /** Crashes that are further apart have nothing to do with each other. */
  readonly quietMs?: number
  /** A program that says nothing of itself for that long hangs; by default, that depends on how fast it is. */
  readonly silenceMs?: number
}

export interface LlamaServerStatus {
  readonly state: ServerState
  /** What it runs, ran last, or failed to run. */
  readonly model: LaunchSpec | undefined
  readonly port: number | undefined
  readonly pid: number | undefined
  readonly lastError: string | undefined
  readonly restarts: number
}

export type ServerNews =
  | { readonly type: 'state'; readonly status: LlamaServerStatus }
  | { readonly type: 'restart'; readonly attempt: number; readonly reason: string }

/** From a start to the stop or the last crash. */
interface Life {
  readonly spec: LaunchSpec
  stopped: boolean
  program: ChildProgram | undefined
  /** Never fails. */
  ended: Promise<void>
}

interface Launch {
  readonly program: ChildProgram
  readonly port: number
  readonly key: string
}

/** Why a program ended, and whether there is no use in another one. */
interface End {
  readonly reason: string
  readonly final: boolean
}

const MAX_RESTARTS = 2
const STOP_MS = 5_000
const LOG_LINES = 200
const HEALTH_EVERY_MS = 250
const SIGN_EVERY_MS = 15_000

/** One llama-server that serves one model to this computer alone, with a new key at each launch. */
export class LlamaServer {
  readonly #options: LlamaServerOptions
  readonly #news = new Listeners<[ServerNews]>()
  #state: ServerState = 'stopped'
  #spec: LaunchSpec | undefined
  #life: Life | undefined
  #launch: Launch | undefined
  #port: number | undefined
  #lastError: string | undefined
  #restarts = 0
  /** How often it was told to stop. */
  #stops = 0
  #log: string[] = []

  constructor(options: LlamaServerOptions) {
    this.#options = options
  }

  subscribe(listener: (news: ServerNews) => void): () => void {
    return this.#news.add(listener)
  }

  /** Done when the model answers, if need be after a crash or two. Fails with `ServerStopped` after a stop. */
  async start(spec: LaunchSpec): Promise<void> {
    if (this.#state === 'ready' && this.#spec && isSameLaunch(this.#spec, spec)) return
    const stopping = this.stop()
    const stops = this.#stops
    await stopping
    // The model before may take its time to end, and the user may want none at all by then.
    if (this.#stops !== stops) throw new ServerStopped()
    this.#spec = spec
    this.#restarts = 0
    this.#lastError = undefined
    const life: Life = { spec, stopped: false, program: undefined, ended: Promise.resolve() }
    this.#life = life
    await new Promise<void>((resolve, reject) => {
      life.ended = this.#live(life, resolve)
      void life.ended.then(() => reject(life.stopped ? new ServerStopped() : this.#failure()))
    })
  }

  /** Done when no program runs. An error stays visible. */
  async stop(): Promise<void> {
    this.#stops++
    const life = this.#life
    if (!life) return
    life.stopped = true
    await life.program?.end(STOP_MS)
    // A driver that hangs can keep a program from ever ending.
    await within(life.ended, STOP_MS)
  }

  status(): LlamaServerStatus {
    return {
      state: this.#state,
      model: this.#spec,
      port: this.#port,
      pid: this.#launch?.program.pid,
      lastError: this.#lastError,
      restarts: this.#restarts,
    }
  }

  endpoint(): LocalEndpoint | undefined {
    if (this.#state !== 'ready' || !this.#launch || !this.#spec) return undefined
    const { modelId, context } = this.#spec
    return { baseUrl: baseUrlOf(this.#launch), apiKey: this.#launch.key, model: modelId, context }
  }

  /** What the programs wrote last, the oldest line first, without any key. */
  logLines(): readonly string[] {
    return this.#log
  }

  async *chat(request: InferenceRequest, signal?: AbortSignal): AsyncGenerator<ChatChunk> {
    const endpoint = this.endpoint()
    if (!endpoint) throw new EngineError('not_ready', 'The model is not loaded.')
    yield* chat(endpoint, request, signal)
  }

  async #live(life: Life, onReady: () => void): Promise<void> {
    const crashes = new CloseTogether(this.#options.quietMs ?? 30 * 60_000)
    for (;;) {
      this.#become('starting')
      const end = await this.#run(life, onReady)
      // A program that its driver held back may end long after the next start.
      if (this.#life !== life) return
      this.#launch = undefined
      this.#port = undefined
      if (life.stopped) break
      this.#lastError = end.reason
      const restart = crashes.count()
      if (end.final || restart > MAX_RESTARTS) break
      this.#restarts = restart
      this.#news.notify({ type: 'restart', attempt: restart, reason: end.reason })
    }
    this.#life = undefined
    this.#become(life.stopped ? 'stopped' : 'error')
  }

  /** One program from its launch to its end. */
  async #run(life: Life, onReady: () => void): Promise<End> {
    const { spec } = life
    const key = randomBytes(24).toString('base64url')
    let port: number
    let program: ChildProgram
    let cause: string | undefined
    const hear = (line: string) => {
      cause = loadFailure(line) ?? cause
      this.#note(line.replaceAll(key, '[api key]'))
    }
    try {
      port = await freePort()
      this.#port = port
      // By its port, a program is found even if nobody lives to learn its process id.
      this.#become('starting')
      // Stopped while the port was searched.
      if (life.stopped) return { reason: '', final: true }
      program = await this.#spawn(serverArgs(spec, port, key), hear)
    } catch (error) {
      this.#note(`spawn error: ${messageOf(error)}`)
      return this.#describe({ code: -1, signal: null })
    }
    life.program = program
    if (life.stopped) void program.end(STOP_MS)
    this.#launch = { program, port, key }
    this.#options.onLoaded?.(spec, true)
    // Again, now with a process id.
    this.#become('starting')
    const forced = await this.#watch(this.#launch, () => {
      if (life.stopped) return
      this.#become('ready')
      onReady()
    })
    // One that had to be ended may never exit, if its driver hangs.
    const end = forced ?? this.#describe(await program.exited, cause)
    this.#options.onLoaded?.(spec, false)
    return end
  }

  #spawn(args: readonly string[], hear: (line: string) => void): Promise<ChildProgram> {
    const { serverPath } = this.#options
    return ChildProgram.start({
      file: serverPath,
      args,
      cwd: dirname(serverPath),
      env: scrubEnv(process.env),
      onLine: hear,
      onErrorLine: hear,
    })
  }

  /** Gives why the program had to be ended, if it did not end by itself. */
  async #watch(launch: Launch, onReady: () => void): Promise<End | undefined> {
    const { program } = launch
    const { readyTimeoutMs = 180_000, silenceMs } = this.#options
    const patience = new Patience(readyTimeoutMs)
    while (program.running && !(await isHealthy(launch))) {
      if (patience.isOver()) {
        await program.end(STOP_MS)
        const seconds = Math.round(readyTimeoutMs / 1000)
        return { reason: `llama-server did not become ready within ${seconds} s.`, final: true }
      }
      await pause(HEALTH_EVERY_MS)
    }
    if (program.running) onReady()
    const endpoint = { baseUrl: baseUrlOf(launch), apiKey: launch.key }
    let sign: MetricsCounters | undefined
    while (program.running) {
      sign = await signOfLife(endpoint, () => program.running, silenceMs ?? longestSilence(sign))
      if (!sign && program.running) {
        await program.end()
        return { reason: 'llama-server hung, and was ended.', final: false }
      }
      await within(program.exited, Math.min(SIGN_EVERY_MS, silenceMs ?? SIGN_EVERY_MS))
    }
    return undefined
  }

  #describe({ code, signal }: ProgramExit, cause = this.#log.slice(-3).join(' | ')): End {
    // So the system makes room when the memory is full; nobody else does that.
    const why = signal === 'SIGKILL' ? 'the system ended it, out of memory' : cause
    const reason = `llama-server exited (code ${code ?? 'signal'})${why && `: ${why}`}`
    return { reason: reason.slice(0, 1000), final: false }
  }

  #failure(): EngineError {
    return new EngineError('engine_failed', this.#lastError ?? 'llama-server stopped while loading.')
  }

  #note(line: string): void {
    if (line.trim() !== '') this.#log = [...this.#log, line].slice(-LOG_LINES)
  }

  #become(state: ServerState): void {
    this.#state = state
    this.#news.notify({ type: 'state', status: this.status() })
  }
}

/** Why a model could not be loaded. The lines after it are the same for every reason. */
function loadFailure(line: string): string | undefined {
  return /error loading model: (.+)/.exec(line)?.[1]
}

function isSameLaunch(a: LaunchSpec, b: LaunchSpec): boolean {
  return a.modelPath === b.modelPath && a.context === b.context && a.gpuLayers === b.gpuLayers
}

function baseUrlOf({ port }: Launch): string {
  return `http://127.0.0.1:${port}/v1`
}

async function isHealthy({ port, key }: Launch): Promise<boolean> {
  try {
    const { ok, body } = await fetch(`http://127.0.0.1:${port}/health`, {
      headers: { authorization: `Bearer ${key}` },
      signal: AbortSignal.timeout(2_000),
    })
    await body?.cancel()
    return ok
  } catch {
    return false
  }
}
