import { defaultRedactor, messageOf, type Redactor, UserError } from '@velmora/ground'
import { RestartBudget } from './RestartBudget.ts'
import { reasonIn } from './reasonIn.ts'
import type { ServerRun } from './ServerRun.ts'
import { StderrTail } from './StderrTail.ts'
import type { McpServerSpec, McpTool, McpToolResult } from './spec.ts'

export type McpServerState = 'stopped' | 'starting' | 'ready' | 'restarting' | 'failed'

export interface McpCallOptions {
  readonly signal?: AbortSignal
  /** Begins anew whenever the server reports progress, for an hour at most. Time that the computer slept doesn't count. */
  readonly timeoutMs?: number
  readonly onProgress?: () => void
}

const STARTUP_TIMEOUT_MS = 120_000
const CALL_TIMEOUT_MS = 60_000
const LIFE_SIGN_TIMEOUT_MS = 10_000

/** One tool server: started when it is needed, started again when it exits by itself, and ended with `stop`. */
export class McpServerConnection {
  readonly spec: McpServerSpec
  readonly #redactor: Redactor
  readonly #onStateChange: (state: McpServerState, detail: string) => void
  readonly #stderrTail: StderrTail
  readonly #restarts: RestartBudget
  #stateValue: McpServerState = 'stopped'
  #error: string | undefined
  #needsSignIn = false
  #discovered: readonly McpTool[]
  #server: { readonly name: string; readonly version: string } | undefined
  /** The server that answers calls. */
  #run: ServerRun | undefined
  #starting: Start | undefined
  #restartTimer: NodeJS.Timeout | undefined

  constructor(
    spec: McpServerSpec,
    redactor: Redactor = defaultRedactor,
    onStateChange: (state: McpServerState, detail: string) => void = () => {},
  ) {
    this.spec = spec
    this.#discovered = spec.knownTools ?? []
    this.#redactor = redactor
    this.#onStateChange = onStateChange
    this.#stderrTail = new StderrTail(redactor)
    this.#restarts = new RestartBudget(spec.restart)
  }

  get state(): McpServerState {
    return this.#stateValue
  }

  /** What the server published at its latest successful start; it stays when the server ends or can't start. */
  get tools(): readonly McpTool[] {
    return this.#discovered
  }

  /** Its latest start waits, or waited in vain, for the user to sign in to its service. */
  get needsSignIn(): boolean {
    return this.#needsSignIn
  }

  get error(): string | undefined {
    return this.#error
  }

  /** How the server calls itself. */
  get server(): { readonly name: string; readonly version: string } | undefined {
    return this.#server
  }

  /** The last lines of its error output, across restarts. */
  stderr(): readonly string[] {
    return this.#stderrTail.lines()
  }

  /** Does nothing when the server is ready, and joins a start that is under way. */
  start(): Promise<void> {
    if (this.#stateValue === 'ready') return Promise.resolve()
    this.#starting ??= this.#begin()
    return this.#starting.done
  }

  /** Starts the server first if need be. What the server refuses, and a time that is over, fail as the library has it. */
  async callTool(
    name: string,
    args: Readonly<Record<string, unknown>>,
    { signal, timeoutMs, onProgress }: McpCallOptions = {},
  ): Promise<McpToolResult> {
    if (!this.#run) await this.start()
    const run = this.#run
    if (!run) throw new UserError(`${this.spec.title} is not running.`)
    const timeout = timeoutMs ?? this.spec.callTimeoutMs ?? CALL_TIMEOUT_MS
    try {
      return await run.callTool(name, args, { signal, timeout, onProgress })
    } catch (error) {
      if (!run.ending) void this.#endIfStuck(run)
      // The library only says that the connection closed.
      if (!run.ending || signal?.aborted) throw error
      throw new UserError(`${this.spec.title} ended before it answered: ${run.ending}`, { cause: error })
    }
  }

  /** Ends the server with all that it started; never fails. */
  async stop(): Promise<void> {
    clearTimeout(this.#restartTimer)
    const runs = [this.#run, this.#starting?.run]
    if (this.#starting) this.#starting.stopped = true
    this.#run = undefined
    this.#starting = undefined
    await Promise.all(runs.map(run => run?.close()))
    // Unless somebody needed it again meanwhile.
    if (!this.#starting && !this.#run) this.#setState('stopped')
  }

  /** A server that hangs would fail each call to come. Ended, it is started anew like one that exits by itself. */
  async #endIfStuck(run: ServerRun): Promise<void> {
    if (await run.isAlive(this.spec.lifeSignTimeoutMs ?? LIFE_SIGN_TIMEOUT_MS)) return
    await run.close()
  }

  #begin(): Start {
    clearTimeout(this.#restartTimer)
    const start: Start = { stopped: false, run: undefined, done: Promise.resolve() }
    start.done = this.#connect(start).finally(() => {
      if (this.#starting === start) this.#starting = undefined
    })
    return start
  }

  async #connect(start: Start): Promise<void> {
    const { title, startupTimeoutMs = STARTUP_TIMEOUT_MS, signInTimeoutMs } = this.spec
    this.#needsSignIn = false
    this.#setState(this.#stateValue === 'restarting' ? 'restarting' : 'starting')
    try {
      // The protocol's library is large, and most starts of the application need no server.
      const { ServerRun } = await import('./ServerRun.ts')
      if (start.stopped) throw new Error('stopped')
      const run = new ServerRun(this.spec, {
        errors: this.#stderrTail,
        onExit: () => this.#onExit(run),
        onTools: tools => {
          if (this.#run === run) this.#takeTools(tools)
        },
        onSignIn: () => {
          if (start.stopped) return
          this.#needsSignIn = true
          this.#setState('starting', 'waits for a sign-in')
        },
      })
      start.run = run
      const { tools, server } = await run.open(startupTimeoutMs, signInTimeoutMs)
      if (start.stopped) throw new Error('stopped')
      this.#run = run
      this.#needsSignIn = false
      this.#server = server
      this.#error = undefined
      this.#takeTools(tools)
    } catch (error) {
      await start.run?.close()
      if (start.stopped) throw new UserError(`${title} was stopped before it finished starting.`)
      this.#error = this.#redactor.redact(messageOf(error))
      this.#setState('failed', this.#error)
      const lastWords = reasonIn(this.#stderrTail.latest())
      throw new UserError([`Could not start ${title}: ${this.#error}`, ...lastWords].join('\n'))
    }
  }

  /** Only the exit of the server that answers calls is unexpected: a start notices its own, and a stop wants it. */
  #onExit(run: ServerRun): void {
    if (this.#run !== run) return
    this.#run = undefined
    const delay = this.#restarts.next(performance.now())
    if (delay === undefined) {
      this.#error = `${this.spec.title} exited ${this.#restarts.spent}; not restarting.`
      this.#setState('failed', this.#error)
      return
    }
    this.#setState('restarting', `exited unexpectedly; restarting in ${delay} ms`)
    this.#restartTimer = setTimeout(() => void this.start().catch(() => {}), delay).unref()
  }

  #takeTools(tools: readonly McpTool[]): void {
    this.#discovered = tools
    this.#setState('ready', `${tools.length} tools`)
  }

  #setState(state: McpServerState, detail = ''): void {
    this.#stateValue = state
    this.#onStateChange(state, detail)
  }
}

/** One attempt to start the server, shared by all who ask meanwhile. */
interface Start {
  stopped: boolean
  run: ServerRun | undefined
  done: Promise<void>
}
