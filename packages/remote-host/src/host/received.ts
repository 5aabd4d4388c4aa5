import { isRecord, numberIn, textIn } from '@velmora/ground'
import type { DeviceHello, PairRequest, PeerAddress, SealedMessage, SignedCommand } from '@velmora/protocol'

/**
 * What devices send, in its types. A missing text reads as empty and a missing number as none, and the checks of each
 * frame, all of them signed or sealed, refuse both.
 */

type Fields = Readonly<Record<string, unknown>>

export interface ReceivedEnvelope {
  readonly to: string
  readonly from: PeerAddress
  readonly frame: Fields
}

export function receivedEnvelope(value: unknown): ReceivedEnvelope | undefined {
  if (!isRecord(value) || !isRecord(value.to) || !isRecord(value.from) || !isRecord(value.frame))
    return undefined
  const { to, from, frame } = value
  const role = from.role === 'host' ? 'host' : 'device'
  return { to: textIn(to, 'id'), from: { role, id: textIn(from, 'id') }, frame }
}

export function pairRequestIn(frame: Fields): PairRequest {
  const request = isRecord(frame.request) ? frame.request : {}
  return {
    deviceId: textIn(request, 'deviceId'),
    publicKey: textIn(request, 'publicKey'),
    name: textIn(request, 'name'),
    platform: textIn(request, 'platform'),
    issuedAt: numberIn(request, 'issuedAt') ?? Number.NaN,
    mac: textIn(request, 'mac'),
  }
}

export function deviceHelloIn(frame: Fields): DeviceHello {
  return {
    kind: 'device_hello',
    hostId: textIn(frame, 'hostId'),
    deviceId: textIn(frame, 'deviceId'),
    ephemeral: textIn(frame, 'ephemeral'),
    nonce: textIn(frame, 'nonce'),
    issuedAt: numberIn(frame, 'issuedAt') ?? Number.NaN,
    sig: textIn(frame, 'sig'),
    ...(frame.cert !== undefined && { cert: frame.cert }),
  }
}

export function sealedMessageIn(frame: Fields): SealedMessage {
  return {
    kind: 'msg',
    dir: frame.dir === 'c2h' ? 'c2h' : 'h2c',
    counter: numberIn(frame, 'counter') ?? Number.NaN,
    ct: textIn(frame, 'ct'),
  }
}

export function signedCommandIn(value: unknown): SignedCommand {
  const fields = isRecord(value) ? value : {}
  const { command, counter, nonce, issuedAt } = fields
  return {
    command: isRecord(command) ? command : {},
    hostId: textIn(fields, 'hostId'),
    deviceId: textIn(fields, 'deviceId'),
    counter,
    nonce,
    issuedAt,
    sig: textIn(fields, 'sig'),
  }
}
