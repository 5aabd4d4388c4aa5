import { Queue } from '@velmora/ground'
import {
  type DeviceHello,
  hostAccept,
  hostVerifyConfirm,
  importSigningPublicKeyRaw,
  type PeerAddress,
  ReplayGuard,
} from '@velmora/protocol'
import type { HostContext } from './HostContext.ts'

/** Answers a device that opens a channel; the channel stands once the device has confirmed it. */
export async function answerHello(
  host: HostContext,
  from: PeerAddress,
  hello: DeviceHello,
  publicKey: string,
): Promise<void> {
  const { hostId, identity, options } = host
  const devicePublicKey = await importSigningPublicKeyRaw(publicKey)
  const hostSigningKey = identity.signingKey.privateKey
  const now = host.now()
  const accepted = await hostAccept({ hello, hostId, hostSigningKey, devicePublicKey, now }).catch(() => null)
  if (!accepted) return host.refuse(from, 'handshake', 'handshake rejected')
  const { response, session, pendingTranscript: transcript } = accepted
  host.handshakes.set(hello.deviceId, { transcript, session, publicKey })
  const cert = options.account?.hostCert()
  host.reply(from, cert ? { ...response, cert } : response)
}

export async function confirmHandshake(host: HostContext, from: PeerAddress, sig: string): Promise<void> {
  const deviceId = from.id
  const pending = host.handshakes.get(deviceId)
  const device = host.registry.get(deviceId)
  if (!pending || !device || host.whyNotLive(device) || device.publicKey !== pending.publicKey)
    return host.refuse(from, 'handshake', 'no handshake in progress')
  // Taken out before anything waits: a confirmation that comes twice opens one channel.
  host.handshakes.delete(deviceId)
  const key = await importSigningPublicKeyRaw(pending.publicKey)
  const confirm = { kind: 'device_confirm', sig } as const
  if (!(await hostVerifyConfirm({ confirm, transcript: pending.transcript, devicePublicKey: key })))
    return host.refuse(from, 'handshake', 'handshake confirmation invalid')
  // The owner may have removed it meanwhile.
  if (host.whyNotLive(host.registry.get(deviceId)))
    return host.refuse(from, 'handshake', 'no handshake in progress')
  const { session, publicKey, transcript } = pending
  const replay = new ReplayGuard({ openedAt: transcript.deviceIssuedAt }, () => host.now())
  const order = { receiving: new Queue(), sending: new Queue() }
  const channel = { deviceId, session, replay, key, publicKey, ...order, subscribed: false }
  host.sessions.set(deviceId, channel)
  host.registry.touch(deviceId, host.nowIso())
  host.devicesChanged()
  await host.sayReady(channel)
}
