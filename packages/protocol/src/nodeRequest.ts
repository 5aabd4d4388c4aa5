import { randomBytes, toBase64Url, utf8 } from './bytes.ts'
import { agreementPublicRaw, type Key, sha256, signValue } from './crypto.ts'

export const INFERENCE_PROTOCOL = 1
export const NODE_AUTH_SCHEME = 'VelmoraNode'

interface NodeRequest {
  readonly device: string
  readonly method: string
  /** Exactly as it is sent. */
  readonly path: string
  /** Exactly the text or the bytes that are sent. */
  readonly body: string | Uint8Array<ArrayBuffer>
  readonly ts?: number
  readonly nonce?: string
}

/** The authorization header by which the gateway knows this computer, for one request and no other. */
export async function signNodeRequest(privateKey: Key, request: NodeRequest): Promise<string> {
  const { device, method, path, body, ts = Date.now(), nonce = toBase64Url(randomBytes(16)) } = request
  const digest = toBase64Url(await sha256(typeof body === 'string' ? utf8(body) : body))
  const signed = { v: 1, device, method: method.toUpperCase(), path, ts, nonce, body: digest }
  const sig = await signValue(privateKey, 'node-request', signed)
  return `${NODE_AUTH_SCHEME} v=1,device=${device},ts=${ts},nonce=${nonce},sig=${sig}`
}

/** This computer's word for the key that requesters seal their jobs for. */
export interface AgreementKeyStatement {
  readonly body: {
    readonly v: 1
    readonly deviceId: string
    readonly publicKey: string
    readonly issuedAt: number
  }
  readonly sig: string
}

export async function signAgreementKey(
  signingPrivate: Key,
  deviceId: string,
  agreementPublic: Key,
  issuedAt = Date.now(),
): Promise<AgreementKeyStatement> {
  const publicKey = await agreementPublicRaw(agreementPublic)
  const body = { v: 1, deviceId, publicKey, issuedAt } as const
  return { body, sig: await signValue(signingPrivate, 'node-agreement-key', body) }
}

export { generateAgreementKeyPair as generateNodeAgreementKey } from './crypto.ts'
