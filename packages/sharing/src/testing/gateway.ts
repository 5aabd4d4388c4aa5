import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  randomBytes,
  verify,
} from 'node:crypto'
import { isRecord, recordsIn, textIn } from '@velmora/ground'

type Fields = Readonly<Record<string, unknown>>

/** What the user asks from another device, and what came back. */
export interface Question {
  readonly id: string
  /** Opened, by their numbers. */
  readonly events: Fields[]
  final?: Fields
}

interface AskOptions {
  readonly id?: string
  readonly model?: string
  readonly deadlineAt?: number
  /** In place of the requester's own key. */
  readonly publicKey?: string
}

const POLL_MS = 25_000
const PREFIX = 'velmora:inference:v1'

/**
 * The account service's gateway with a requester behind it, written with nothing of the protocol's own code. It knows
 * a computer by its signature, and holds a poll open until there is a job.
 */
export function createGateway(signingKeyOf: (deviceId: string) => string | undefined) {
  const questions = new Map<string, Question & { readonly open: ReturnType<typeof openerOf> }>()
  const hellos: Fields[] = []
  const nonces = new Set<string>()
  let jobs: Fields[] = []
  let cancelled: string[] = []
  let wake = () => {}

  const gateway = {
    hellos,
    polls: 0,
    lastJob: {} as Fields,
    /** While set, every request gets it. */
    refusal: undefined as { status: number; code: string; message: string } | undefined,
    /** Events are taken but not answered until this is done. */
    slowly: undefined as Promise<void> | undefined,
    /** How many events each batch held. */
    batches: [] as number[],

    ask(messages: unknown, options: AskOptions = {}): Question {
      const { id = `job_${randomBytes(4).toString('hex')}`, model = 'tiny' } = options
      const statement = hellos.at(-1)?.agreementKey
      const agreement = isRecord(statement) && isRecord(statement.body) ? statement.body : {}
      const own = generateKeyPairSync('x25519')
      const publicKey = createPublicKey({
        key: { kty: 'OKP', crv: 'X25519', x: textIn(agreement, 'publicKey') },
        format: 'jwk',
      })
      const shared = diffieHellman({ privateKey: own.privateKey, publicKey })
      const key = (use: string) => {
        const info = `${PREFIX}:${use}|${agreement.deviceId}|${model}`
        return Buffer.from(hkdfSync('sha256', shared, `${PREFIX}:${id}`, info, 32))
      }
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', key('request'), nonce)
      cipher.setAAD(Buffer.from(`${PREFIX}:req|${id}`))
      const text = [cipher.update(JSON.stringify({ messages })), cipher.final(), cipher.getAuthTag()]
      const question = { id, events: [], open: openerOf(key('response'), id) }
      questions.set(id, question)
      const job = {
        id,
        model,
        ephemeralPublicKey: options.publicKey ?? own.publicKey.export({ format: 'jwk' }).x,
        request: { n: nonce.toString('base64url'), c: Buffer.concat(text).toString('base64url') },
        deadlineAt: options.deadlineAt ?? Date.now() + 60_000,
      }
      gateway.deliver(job)
      return question
    },

    /** The job goes out with the next poll, also a second time. */
    deliver(job: Fields): void {
      gateway.lastJob = job
      jobs.push(job)
      wake()
    },

    cancel(id: string): void {
      cancelled.push(id)
      wake()
    },

    async answer(path: string, text: string, authorization: string) {
      if (!isSigned(path, text, authorization)) return refused(401, 'bad_signature', 'Who is asking?')
      const { refusal } = gateway
      if (refusal) return refused(refusal.status, refusal.code, refusal.message)
      const body: unknown = JSON.parse(text)
      if (!isRecord(body)) return refused(400, 'bad_request', 'That is no request.')
      if (path === '/api/node/hello') {
        hellos.push(body)
        return answered({ pollAfterMs: 0, routingEnabled: true })
      }
      if (path === '/api/node/poll') return answered(await nextJobs())
      const id = decodeURIComponent(path.split('/')[4] ?? '')
      const question = questions.get(id)
      if (!question) return refused(404, 'no_job', 'There is no such job.')
      await gateway.slowly
      const events = recordsIn(body, 'events')
      gateway.batches.push(events.length)
      for (const { seq, box } of events)
        if (isRecord(box)) question.events[Number(seq)] = question.open(Number(seq), box)
      if (isRecord(body.final)) question.final = body.final
      return answered({ cancel: false })
    },
  }

  async function nextJobs() {
    gateway.polls += 1
    if (jobs.length + cancelled.length === 0)
      await new Promise<void>(resolve => {
        wake = resolve
        setTimeout(resolve, POLL_MS).unref()
      })
    const next = { jobs, cancel: cancelled }
    jobs = []
    cancelled = []
    return next
  }

  /** The header holds for this request alone, and only once. */
  function isSigned(path: string, text: string, authorization: string): boolean {
    const [scheme, list = ''] = authorization.split(' ')
    const given = Object.fromEntries(list.split(',').map(pair => pair.split(/=(.*)/s)))
    const { device, ts, nonce, sig } = given
    const x = signingKeyOf(device)
    if (scheme !== 'VelmoraNode' || given.v !== '1' || !x || nonces.has(nonce)) return false
    nonces.add(nonce)
    const body = createHash('sha256').update(text).digest('base64url')
    const signed = `{"body":"${body}","device":"${device}","method":"POST","nonce":"${nonce}","path":"${path}","ts":${ts},"v":1}`
    const key = createPublicKey({ key: { kty: 'OKP', crv: 'Ed25519', x }, format: 'jwk' })
    return verify(null, Buffer.from(`velmora:node-request:${signed}`), key, Buffer.from(sig, 'base64url'))
  }

  return gateway
}

function openerOf(key: Buffer, jobId: string) {
  return (seq: number, { n, c }: Fields): Fields => {
    const sealed = Buffer.from(String(c), 'base64url')
    const cipher = createDecipheriv('aes-256-gcm', key, Buffer.from(String(n), 'base64url'))
    cipher.setAAD(Buffer.from(`${PREFIX}:evt|${jobId}|${seq}`)).setAuthTag(sealed.subarray(-16))
    return JSON.parse(cipher.update(sealed.subarray(0, -16), undefined, 'utf8') + cipher.final('utf8'))
  }
}

function answered(content: object) {
  return { status: 200, content }
}

function refused(status: number, code: string, message: string) {
  return { status, content: { error: { code, message } } }
}
