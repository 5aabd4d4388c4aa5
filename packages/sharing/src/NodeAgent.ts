import { Deferred, Listeners, messageOf, recordsIn, textsIn, within } from '@velmora/ground'
import type { NodeHello } from '@velmora/models'
import {
  type AgreementKeyStatement,
  INFERENCE_PROTOCOL,
  type KeyPair,
  signAgreementKey,
} from '@velmora/protocol'
import { Gateway, type GatewayOptions } from './Gateway.ts'
import { GatewayError } from './GatewayError.ts'
import { type Engine, type JobOutcome, jobIn, type NodeJob } from './NodeJob.ts'
import { type JobHost, refuseOnly, runJob } from './runJob.ts'

export interface NodeAgentOptions extends GatewayOptions {
  /** Other devices seal their questions for it. */
  readonly agreementKey: KeyPair
  readonly acceptsRemote: boolean
  readonly maxConcurrent?: number
  readonly helloIntervalMs?: number
  readonly batchMs?: number
  readonly pollTimeoutMs?: number
  readonly backoffBaseMs?: number
  readonly backoffMaxMs?: number
  readonly random?: () => number
  /** Jobs that were taken for this agreement key, also by earlier agents. */
  readonly takenJobs?: Set<string>
  readonly hello: () => NodeHello
  readonly engineFor: (model: string) => Engine | undefined | Promise<Engine | undefined>
  readonly log?: (level: 'info' | 'warn' | 'error', message: string) => void
}

export interface NodeAgentState {
  readonly state:
    | 'stopped'
    | 'connecting'
    | 'online'
    | 'offline'
    | 'unauthorized'
    /** The two that only a new agent leaves. */
    | 'protocol_unsupported'
    | 'revoked'
  /** A sentence, or empty. */
  readonly detail: string
  /** The gateway's word for the failure, if it gave one. */
  readonly code: string
  readonly activeJobs: readonly string[]
  readonly acceptsRemote: boolean
  /** The account sends jobs here. */
  readonly routingEnabled: boolean
}

interface RunningJob {
  readonly end: AbortController
  readonly done: Promise<void>
}

const REQUEST_TIMEOUT_MS = 20_000
const MAX_POLL_PAUSE_MS = 60_000
const MAX_EXPONENT = 16
const STOP_GRACE_MS = 5000
const BUSY = { code: 'busy', message: 'This computer is busy with another request.' }

/** Fetches questions of the user's other devices and has the local model answer them. */
export class NodeAgent {
  readonly #options: NodeAgentOptions
  readonly #gateway: Gateway
  readonly #states = new Listeners<[NodeAgentState]>()
  readonly #outcomes = new Listeners<[JobOutcome]>()
  readonly #jobs = new Map<string, RunningJob>()
  /** The answer to a job is sealed with keys of its own, which must never seal a second one. */
  readonly #taken: Set<string>
  readonly #jobHost: JobHost
  #acceptsRemote: boolean
  #state: NodeAgentState['state'] = 'stopped'
  #detail = ''
  #code = ''
  #statement: Promise<AgreementKeyStatement> | undefined
  #loop: Promise<void> | undefined
  #loopAbort = new AbortController()
  #wake = new Deferred<void>()
  #stopped = true
  #over = false
  #lastHello = 0
  #needHello = true
  #helloInFlight: Promise<void> | undefined
  #pollAfterMs = 0
  #routingEnabled = true

  constructor(options: NodeAgentOptions) {
    this.#options = options
    const { deviceId, agreementKey, acceptsRemote, batchMs = 100, takenJobs = new Set() } = options
    this.#gateway = new Gateway(options)
    this.#taken = takenJobs
    this.#acceptsRemote = acceptsRemote
    this.#jobHost = {
      deviceId,
      agreementKey: agreementKey.privateKey,
      batchMs,
      agent: this,
      acceptsRemote: () => this.#acceptsRemote,
      engineFor: async model => options.engineFor(model),
      post: (jobId, batch) =>
        this.#gateway.post(`/api/node/jobs/${encodeURIComponent(jobId)}/events`, batch, {
          timeoutMs: REQUEST_TIMEOUT_MS,
        }),
    }
  }

  get state(): NodeAgentState {
    return {
      state: this.#state,
      detail: this.#detail,
      code: this.#code,
      activeJobs: [...this.#jobs.keys()],
      acceptsRemote: this.#acceptsRemote,
      routingEnabled: this.#routingEnabled,
    }
  }

  get isStopped(): boolean {
    return this.#stopped
  }

  /** Stopped, and whatever was still to be said has had its time. */
  get isOver(): boolean {
    return this.#over
  }

  onState(listener: (state: NodeAgentState) => void): () => void {
    return this.#states.add(listener)
  }

  onJob(listener: (outcome: JobOutcome) => void): () => void {
    return this.#outcomes.add(listener)
  }

  start(): void {
    if (!this.#stopped) return
    this.#stopped = false
    this.#over = false
    this.#loopAbort = new AbortController()
    this.#needHello = true
    this.#become('connecting')
    this.#loop = this.#run().catch(error => this.#log('error', `node loop ended: ${messageOf(error)}`))
  }

  /** Running jobs end as cancelled, and their requesters hear of it. */
  async stop(): Promise<void> {
    if (!this.#loop) return
    this.#end()
    await within(Promise.all([...this.#jobs.values()].map(({ done }) => done)), STOP_GRACE_MS)
    this.#over = true
    await this.#loop
    this.#loop = undefined
    if (this.#state !== 'protocol_unsupported' && this.#state !== 'revoked') this.#become('stopped')
  }

  setAcceptsRemote(value: boolean): void {
    if (value === this.#acceptsRemote) return
    this.#acceptsRemote = value
    this.helloChanged()
  }

  /** The gateway hears of it at once, or as soon as it can be reached. */
  helloChanged(): void {
    this.#needHello = true
    // The first poll stays open until there is a job, long after the model has loaded.
    const isHeard = this.#state === 'online' || this.#state === 'connecting'
    if (!this.#stopped && isHeard) this.#sendHello().catch(() => {})
  }

  async #run(): Promise<void> {
    const { helloIntervalMs = 60_000, pollTimeoutMs: timeoutMs = 35_000 } = this.#options
    let failures = 0
    while (!this.#stopped) {
      try {
        if (this.#needHello || Date.now() - this.#lastHello >= helloIntervalMs) await this.#sendHello()
        const { signal } = this.#loopAbort
        const active = [...this.#jobs.keys()]
        const answer = await this.#gateway.post('/api/node/poll', { active }, { timeoutMs, signal })
        failures = 0
        for (const id of textsIn(answer, 'cancel')) this.#jobs.get(id)?.end.abort('cancelled')
        const jobs = recordsIn(answer, 'jobs').flatMap(job => jobIn(job) ?? [])
        for (const job of jobs) this.#dispatch(job)
        this.#become('online', this.#jobs.size > 0 ? `${this.#jobs.size} request(s) running` : '')
        if (jobs.length === 0 && this.#pollAfterMs > 0) await this.#pause(this.#pollAfterMs)
      } catch (error) {
        if (this.#stopped || this.#endsFor(error)) return
        failures += 1
        this.#needHello = true
        await this.#waitAfter(error, failures)
      }
    }
  }

  /** Joins a hello that is under way. */
  #sendHello(): Promise<void> {
    this.#helloInFlight ??= this.#greet().finally(() => {
      this.#helloInFlight = undefined
    })
    return this.#helloInFlight
  }

  async #greet(): Promise<void> {
    const { deviceId, signingKey, agreementKey, hello, maxConcurrent = 1 } = this.#options
    this.#needHello = false
    try {
      this.#statement ??= signAgreementKey(signingKey, deviceId, agreementKey.publicKey)
      const introduction = {
        ...hello(),
        protocol: INFERENCE_PROTOCOL,
        acceptsRemote: this.#acceptsRemote,
        maxConcurrent,
        agreementKey: await this.#statement,
      }
      const patience = { timeoutMs: REQUEST_TIMEOUT_MS, signal: this.#loopAbort.signal }
      const answer = await this.#gateway.post('/api/node/hello', introduction, patience)
      this.#lastHello = Date.now()
      const { pollAfterMs, routingEnabled } = answer
      const wanted = typeof pollAfterMs === 'number' ? pollAfterMs : 0
      this.#pollAfterMs = Math.min(Math.max(0, wanted), MAX_POLL_PAUSE_MS)
      if (typeof routingEnabled === 'boolean' && routingEnabled !== this.#routingEnabled) {
        this.#routingEnabled = routingEnabled
        this.#states.notify(this.state)
      }
    } catch (error) {
      this.#needHello = true
      throw error
    }
  }

  /** Some refusals hold for good: only a new version, or another sign-in, helps. */
  #endsFor(error: unknown): boolean {
    if (!(error instanceof GatewayError) || (error.status !== 426 && error.status !== 410)) return false
    const { status, message, code } = error
    this.#end()
    if (status === 410) this.#become('revoked', message, code)
    else this.#become('protocol_unsupported', `${message} Update Velmora on this computer.`, code)
    return true
  }

  async #waitAfter(error: unknown, failures: number): Promise<void> {
    const { backoffBaseMs = 1000, backoffMaxMs = 60_000, random = Math.random } = this.#options
    const delay = Math.min(backoffMaxMs, backoffBaseMs * 2 ** Math.min(failures - 1, MAX_EXPONENT))
    const waited = Math.round(delay * (0.5 + random() * 0.5))
    const seconds = Math.round(waited / 1000)
    const why = messageOf(error)
    if (error instanceof GatewayError && (error.status === 401 || error.status === 403))
      this.#become('unauthorized', `${why} (retrying in ${seconds} s)`, error.code)
    else {
      const sentence = error instanceof GatewayError ? why : `The gateway could not be reached (${why}).`
      this.#become('offline', `${sentence} Retrying in ${seconds} s.`)
    }
    this.#log('warn', `gateway: ${why}; retry in ${waited} ms`)
    await this.#pause(waited)
  }

  #dispatch(job: NodeJob): void {
    const { maxConcurrent = 1 } = this.#options
    if (this.#taken.has(job.id)) return
    this.#taken.add(job.id)
    if (this.#jobs.size >= maxConcurrent) {
      const refused = refuseOnly(job, BUSY, this.#jobHost)
      refused.then(outcome => outcome && this.#outcomes.notify(outcome)).catch(() => {})
      return
    }
    const end = new AbortController()
    this.#jobs.set(job.id, { end, done: this.#handle(job, end) })
  }

  async #handle(job: NodeJob, end: AbortController): Promise<void> {
    let outcome: JobOutcome | undefined
    try {
      outcome = await runJob(job, this.#jobHost, end)
      const { id, status, code, ms } = outcome
      this.#log('info', `job ${id} ${status}${code ? ` (${code})` : ''} in ${ms} ms`)
    } catch (error) {
      this.#log('error', `job ${job.id}: ${messageOf(error)}`)
    }
    this.#jobs.delete(job.id)
    if (outcome) this.#outcomes.notify(outcome)
    this.#wake.resolve()
  }

  #end(): void {
    this.#stopped = true
    this.#loopAbort.abort()
    this.#wake.resolve()
    for (const { end } of this.#jobs.values()) end.abort('cancelled')
  }

  /** Ends early when a job ends or the agent stops. */
  async #pause(ms: number): Promise<void> {
    if (this.#stopped) return
    this.#wake = new Deferred()
    await within(this.#wake.promise, ms)
  }

  #become(state: NodeAgentState['state'], detail = '', code = ''): void {
    if (state === this.#state && detail === this.#detail && code === this.#code) return
    this.#state = state
    this.#detail = detail
    this.#code = code
    this.#states.notify(this.state)
  }

  #log(level: 'info' | 'warn' | 'error', message: string): void {
    this.#options.log?.(level, message)
  }
}
