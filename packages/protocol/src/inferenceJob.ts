import { concat, fromBase64Url, fromUtf8, toBase64Url, utf8 } from './bytes.ts'
import {
  aesOpen,
  aesSeal,
  deriveShared,
  hkdf,
  importAesKey,
  importAgreementPublicRaw,
  type Key,
} from './crypto.ts'
import { type InferenceRequest, validateInferenceRequest } from './inferenceRequest.ts'

/** What the keys of one job hold for, and nothing else. */
export interface JobBinding {
  readonly jobId: string
  /** The serving computer's device id in the account. */
  readonly deviceId: string
  readonly model: string
}

export interface SealedBox {
  readonly n: string
  readonly c: string
}

/** One piece of the streamed answer. */
export type InferenceEvent =
  | { readonly t: 'delta'; readonly content: string }
  | { readonly t: 'delta'; readonly reasoning: string }
  | {
      readonly t: 'end'
      readonly finish: 'stop' | 'length' | 'cancelled'
      readonly ms: number
      readonly usage?: { readonly promptTokens: number; readonly completionTokens: number }
    }
  | { readonly t: 'error'; readonly code: string; readonly message: string }

export interface JobKeys {
  readonly request: Key
  readonly response: Key
}

export interface JobSession {
  /** Fails with an `InferenceRequestError` for a request that breaks the rules. */
  openRequest(box: SealedBox): Promise<InferenceRequest>
  /** Each number may be used once: it is the nonce. */
  sealEvent(seq: number, event: InferenceEvent): Promise<SealedBox>
}

export async function jobKeys(
  shared: Uint8Array<ArrayBuffer>,
  jobId: string,
  deviceId: string,
  model: string,
): Promise<JobKeys> {
  const salt = utf8(`velmora:inference:v1:${jobId}`)
  const derive = async (use: string) =>
    importAesKey(await hkdf(shared, salt, `velmora:inference:v1:${use}|${deviceId}|${model}`))
  const [request, response] = await Promise.all([derive('request'), derive('response')])
  return { request, response }
}

/** Opens the channel between the requester of a job and this computer; the gateway between them can't read it. */
export async function acceptJob(
  { jobId, deviceId, model }: JobBinding,
  requesterPublicKey: string,
  ownPrivateKey: Key,
): Promise<JobSession> {
  const shared = await deriveShared(ownPrivateKey, await importAgreementPublicRaw(requesterPublicKey))
  const keys = await jobKeys(shared, jobId, deviceId, model)
  return {
    async openRequest({ n, c }) {
      const bound = utf8(`velmora:inference:v1:req|${jobId}`)
      const plain = await aesOpen(keys.request, fromBase64Url(n), c, bound)
      return validateInferenceRequest(JSON.parse(fromUtf8(plain)))
    },
    async sealEvent(seq, event) {
      if (!Number.isSafeInteger(seq) || seq < 0) throw new Error('bad sequence number')
      const nonce = concat(new Uint8Array(4), bigEndian(seq))
      const bound = utf8(`velmora:inference:v1:evt|${jobId}|${seq}`)
      const plain = utf8(JSON.stringify(event))
      return { n: toBase64Url(nonce), c: await aesSeal(keys.response, nonce, plain, bound) }
    },
  }
}

function bigEndian(number: number): Uint8Array {
  const bytes = new Uint8Array(8)
  new DataView(bytes.buffer).setBigUint64(0, BigInt(number))
  return bytes
}
