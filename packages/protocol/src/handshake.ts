import { randomBytes, toBase64Url } from './bytes.ts'
import {
  agreementPublicRaw,
  deriveShared,
  generateAgreementKeyPair,
  importAgreementPublicRaw,
  type Key,
  signValue,
  verifyValue,
} from './crypto.ts'
import type { DeviceConfirm, DeviceHello, HostHello } from './frames.ts'
import { deriveKeys, Session } from './Session.ts'

/** How far the clocks of two devices may differ. */
export const HELLO_SKEW_MS = 120_000

/** All that the two sides of a handshake contributed; the host signs it, and the device confirms it. */
export interface HandshakeTranscript {
  readonly hostId: string
  readonly deviceId: string
  readonly deviceEphemeral: string
  readonly deviceNonce: string
  readonly deviceIssuedAt: number
  readonly hostEphemeral: string
  readonly hostNonce: string
  readonly hostIssuedAt: number
}

export function handshakeTranscript(
  hello: DeviceHello,
  hostEphemeral: string,
  hostNonce: string,
  hostIssuedAt: number,
): HandshakeTranscript {
  return {
    hostId: hello.hostId,
    deviceId: hello.deviceId,
    deviceEphemeral: hello.ephemeral,
    deviceNonce: hello.nonce,
    deviceIssuedAt: hello.issuedAt,
    hostEphemeral,
    hostNonce,
    hostIssuedAt,
  }
}

interface HelloToAccept {
  readonly hello: DeviceHello
  readonly hostId: string
  readonly hostSigningKey: Key
  readonly devicePublicKey: Key
  readonly now: number
}

interface AcceptedHello {
  readonly response: HostHello
  /** Counts only once the device has confirmed the transcript. */
  readonly session: Session
  readonly pendingTranscript: HandshakeTranscript
}

/** The host's answer to a device that opens a session; fails when the hello is not that device's, or not fresh. */
export async function hostAccept(given: HelloToAccept): Promise<AcceptedHello> {
  const { hello, hostId, hostSigningKey, devicePublicKey, now } = given
  await checkHello(hello, hostId, devicePublicKey, now)
  const own = await generateAgreementKeyPair()
  const ephemeral = await agreementPublicRaw(own.publicKey)
  const nonce = toBase64Url(randomBytes(16))
  const pendingTranscript = handshakeTranscript(hello, ephemeral, nonce, now)
  const sig = await signValue(hostSigningKey, 'hs-host', pendingTranscript)
  const shared = await deriveShared(own.privateKey, await importAgreementPublicRaw(hello.ephemeral))
  const { deviceId } = hello
  const keys = await deriveKeys(shared, hello.nonce, nonce, hostId, deviceId)
  return {
    response: { kind: 'host_hello', hostId, deviceId, ephemeral, nonce, issuedAt: now, sig },
    session: new Session(keys, 'h2c'),
    pendingTranscript,
  }
}

export async function verifyDeviceHello(
  hello: DeviceHello,
  hostId: string,
  devicePublicKey: Key,
  now: number,
): Promise<boolean> {
  return checkHello(hello, hostId, devicePublicKey, now).then(
    () => true,
    () => false,
  )
}

interface Confirmation {
  readonly confirm: DeviceConfirm
  readonly transcript: HandshakeTranscript
  readonly devicePublicKey: Key
}

export function hostVerifyConfirm({ confirm, transcript, devicePublicKey }: Confirmation): Promise<boolean> {
  return verifyValue(devicePublicKey, 'hs-confirm', transcript, confirm.sig)
}

async function checkHello(hello: DeviceHello, hostId: string, key: Key, now: number): Promise<void> {
  const { deviceId, ephemeral, nonce, issuedAt, sig } = hello
  if (hello.hostId !== hostId) throw new Error('hello is for a different host')
  if (!isNear(issuedAt, now, HELLO_SKEW_MS)) throw new Error('hello timestamp is out of range')
  const signed = { hostId, deviceId, ephemeral, nonce, issuedAt }
  if (!(await verifyValue(key, 'hs-device', signed, sig))) throw new Error('device hello signature invalid')
}

/** Whether a time that somebody else names lies that close to now. */
export function isNear(time: unknown, now: number, maxMs: number): time is number {
  return typeof time === 'number' && Math.abs(now - time) <= maxMs
}
