import { isRecord, messageOf } from '@velmora/ground'
import { acceptJob, InferenceRequestError, type JobSession, type Key } from '@velmora/protocol'
import type { Engine, JobOutcome, NodeJob, TokenUsage } from './NodeJob.ts'
import { type EventBatch, Outbox } from './Outbox.ts'

/** Why a job was ended from outside. */
export type CancelReason = 'cancelled' | 'deadline'

export interface JobHost {
  readonly deviceId: string
  readonly agreementKey: Key
  readonly batchMs: number
  readonly agent: { readonly isStopped: boolean; readonly isOver: boolean }
  acceptsRemote(): boolean
  engineFor(model: string): Promise<Engine | undefined>
  post(jobId: string, batch: EventBatch): Promise<{ readonly cancel?: unknown }>
}

interface Problem {
  readonly code: string
  readonly message: string
}

/** A longer timer would fire at once. */
const MAX_TIMER_MS = 2 ** 31 - 1
const MAX_MESSAGE = 500

/** Runs one job from its sealed question to its sealed answer. `end` cancels it, with a `CancelReason`. */
export async function runJob(job: NodeJob, host: JobHost, end: AbortController): Promise<JobOutcome> {
  const startedAt = Date.now()
  const about = { id: job.id, model: job.model }
  const ms = () => Date.now() - startedAt
  const opened = await open(job, host, () => end.abort('cancelled'))
  if (!opened) return { ...about, status: 'failed', ms: ms(), code: 'bad_job' }
  const { session, outbox } = opened
  const fail = async ({ code, message }: Problem): Promise<JobOutcome> => {
    await outbox.finish({ t: 'error', code, message }, { status: 'failed', errorCode: code })
    return { ...about, status: 'failed', ms: ms(), code }
  }

  const engine = await host.engineFor(job.model).catch(() => undefined)
  const refusal = refusalOf(job, host, engine)
  if (refusal || !engine) return fail(refusal ?? notLoaded(job))
  let request: Awaited<ReturnType<JobSession['openRequest']>>
  try {
    request = await session.openRequest(job.request)
  } catch (error) {
    return fail(
      error instanceof InferenceRequestError
        ? { code: error.code, message: error.message }
        : { code: 'bad_request', message: 'The request could not be opened on this computer.' },
    )
  }

  const left = Math.min(Math.max(0, job.deadlineAt - Date.now()), MAX_TIMER_MS)
  const deadline = setTimeout(() => end.abort('deadline' satisfies CancelReason), left).unref()
  outbox.start()
  try {
    const { finish, usage } = await answer(engine.chat(request, end.signal), outbox, end.signal)
    const counted = usage && { usage }
    await outbox.finish({ t: 'end', finish, ms: ms(), ...counted }, { status: 'completed', ...counted })
    return { ...about, status: 'completed', ms: ms(), ...counted }
  } catch (error) {
    if (!end.signal.aborted) return fail(engineProblem(error))
    if (end.signal.reason === 'deadline')
      return fail({ code: 'timeout', message: 'The request ran past its time limit.' })
    await outbox.finish({ t: 'end', finish: 'cancelled', ms: ms() }, { status: 'cancelled' })
    return { ...about, status: 'cancelled', ms: ms() }
  } finally {
    clearTimeout(deadline)
  }
}

/** Tells the requester at once why the job doesn't run. */
export async function refuseOnly(
  job: NodeJob,
  { code, message }: Problem,
  host: JobHost,
): Promise<JobOutcome | undefined> {
  const opened = await open(job, host, () => {})
  if (!opened) return undefined
  await opened.outbox.finish({ t: 'error', code, message }, { status: 'failed', errorCode: code })
  return { id: job.id, model: job.model, status: 'failed', ms: 0, code }
}

/** Without a usable key of the requester nothing can be sealed for them: only the gateway hears of it. */
async function open(job: NodeJob, host: JobHost, cancel: () => void) {
  const { deviceId, agreementKey, batchMs, agent } = host
  const { id, model, ephemeralPublicKey, deadlineAt } = job
  const post = (batch: EventBatch) => host.post(id, batch)
  try {
    const session = await acceptJob({ jobId: id, deviceId, model }, ephemeralPublicKey, agreementKey)
    return { session, outbox: new Outbox({ session, post, deadlineAt, batchMs, cancel, agent }) }
  } catch {
    await post({ events: [], final: { status: 'failed', errorCode: 'bad_job' } }).catch(() => {})
    return undefined
  }
}

function refusalOf(job: NodeJob, host: JobHost, engine: Engine | undefined): Problem | undefined {
  if (!host.acceptsRemote())
    return { code: 'remote_off', message: 'Remote requests are turned off on this computer.' }
  if (job.deadlineAt <= Date.now())
    return { code: 'timeout', message: 'The request expired before this computer could start it.' }
  return engine ? undefined : notLoaded(job)
}

function notLoaded({ model }: NodeJob): Problem {
  return { code: 'model_not_ready', message: `The model ${model} is not loaded on this computer.` }
}

async function answer(chunks: ReturnType<Engine['chat']>, outbox: Outbox, signal: AbortSignal) {
  let finish: 'stop' | 'length' = 'stop'
  let usage: TokenUsage | undefined
  for await (const chunk of chunks) {
    signal.throwIfAborted()
    if (chunk.type === 'delta') {
      outbox.add('reasoning', chunk.reasoning)
      outbox.add('content', chunk.content)
    } else {
      finish = chunk.finish
      usage = chunk.usage ?? undefined
    }
  }
  signal.throwIfAborted()
  return { finish, usage }
}

function engineProblem(error: unknown): Problem {
  const code = isRecord(error) && typeof error.code === 'string' ? error.code : ''
  const message = `The model stopped with an error: ${messageOf(error)}`
  return {
    code: /^[a-z_]{1,40}$/.test(code) ? code : 'engine_failed',
    message: message.slice(0, MAX_MESSAGE),
  }
}
