import { setTimeout as wait } from 'node:timers/promises'
import { Queue } from '@velmora/ground'
import type { InferenceEvent, JobSession, SealedBox } from '@velmora/protocol'
import { GatewayError } from './GatewayError.ts'
import type { TokenUsage } from './NodeJob.ts'

/** How a job ended, as the gateway may know it. */
export interface JobEnd {
  readonly status: 'completed' | 'failed' | 'cancelled'
  readonly errorCode?: string
  readonly usage?: TokenUsage
}

export interface EventBatch {
  readonly events: readonly { readonly seq: number; readonly box: SealedBox }[]
  readonly final?: JobEnd
}

interface Collaborators {
  readonly session: Pick<JobSession, 'sealEvent'>
  readonly post: (batch: EventBatch) => Promise<{ readonly cancel?: unknown }>
  readonly deadlineAt: number
  readonly batchMs: number
  /** The requester doesn't want the rest, or nobody takes it any more. */
  readonly cancel: () => void
  readonly agent: { readonly isStopped: boolean; readonly isOver: boolean }
}

interface Segment {
  readonly kind: 'content' | 'reasoning'
  text: string
}

const MAX_BATCH = 64
const FIRST_RETRY_MS = 250
const MAX_RETRY_MS = 5000
const GRACE_MS = 30_000
/** The gateway takes these later. */
const TEMPORARY = [408, 429]

/** Brings the pieces of one answer to the gateway, sealed, in order and a few at a time. */
export class Outbox {
  readonly #with: Collaborators
  readonly #work = new Queue()
  #seq = 0
  #segments: Segment[] = []
  #sealed: EventBatch['events'][number][] = []
  #timer: NodeJS.Timeout | undefined
  #flushing = false
  #retryMs = FIRST_RETRY_MS
  #gone = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  start(): void {
    this.#timer = setInterval(() => this.#tick(), this.#with.batchMs).unref()
  }

  add(kind: Segment['kind'], text: string | undefined): void {
    if (!text) return
    const last = this.#segments.at(-1)
    if (last?.kind === kind) last.text += text
    else this.#segments.push({ kind, text })
  }

  /** Done when the gateway has everything, or takes nothing more. */
  finish(event: InferenceEvent, final: JobEnd): Promise<void> {
    clearInterval(this.#timer)
    return this.#work.run(async () => {
      await this.#sealSegments()
      await this.#seal(event)
      await this.#flush(final)
    })
  }

  /** One at a time: behind a gateway that doesn't answer they would pile up before the end. */
  #tick(): void {
    if (this.#flushing) return
    this.#flushing = true
    void this.#work
      .run(() => this.#flush())
      .finally(() => {
        this.#flushing = false
      })
      .catch(() => {})
  }

  async #flush(final?: JobEnd): Promise<void> {
    const { post, cancel } = this.#with
    await this.#sealSegments()
    while (!this.#gone && (this.#sealed.length > 0 || final)) {
      const events = this.#sealed.slice(0, MAX_BATCH)
      const isLast = events.length === this.#sealed.length
      try {
        const answer = await post(final && isLast ? { events, final } : { events })
        this.#sealed = this.#sealed.slice(events.length)
        this.#retryMs = FIRST_RETRY_MS
        if (answer.cancel === true) cancel()
        if (final && isLast) return
      } catch (error) {
        if (!(await this.#mayRetry(error, final !== undefined))) return
      }
    }
  }

  /** Waits before it says yes. A tick leaves the next attempt to the tick after it. */
  async #mayRetry(error: unknown, isFinishing: boolean): Promise<boolean> {
    const { agent, deadlineAt, cancel } = this.#with
    if (isRefusal(error) || Date.now() > deadlineAt + GRACE_MS) {
      this.#gone = true
      cancel()
      return false
    }
    if (isFinishing ? agent.isOver : agent.isStopped) return false
    await wait(this.#retryMs, undefined, { ref: false })
    this.#retryMs = Math.min(this.#retryMs * 2, MAX_RETRY_MS)
    return isFinishing
  }

  async #sealSegments(): Promise<void> {
    for (const { kind, text } of this.#segments.splice(0))
      await this.#seal(kind === 'content' ? { t: 'delta', content: text } : { t: 'delta', reasoning: text })
  }

  async #seal(event: InferenceEvent): Promise<void> {
    const seq = this.#seq++
    this.#sealed.push({ seq, box: await this.#with.session.sealEvent(seq, event) })
  }
}

function isRefusal(error: unknown): boolean {
  if (!(error instanceof GatewayError)) return false
  return error.status >= 400 && error.status < 500 && !TEMPORARY.includes(error.status)
}
