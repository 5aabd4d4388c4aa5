import {
  type DevicePermission,
  isPeerId,
  type PairRequest,
  type PeerAddress,
  verifyPairRequest,
} from '@velmora/protocol'
import type { DeviceRecord } from '../DeviceRegistry.ts'
import type { HostContext } from './HostContext.ts'
import { newcomerOf } from './newcomer.ts'

/** A new device asks to be paired: the user decides, after comparing the codes on both screens. */
export async function pairDevice(host: HostContext, from: PeerAddress, request: PairRequest): Promise<void> {
  const { hostId, options } = host
  const refuse = (reason: string) => host.reply(from, { kind: 'pair_result', ok: false, hostId, reason })
  const accept = (permissions: readonly DevicePermission[]) => {
    const { hostName } = host.identity
    host.reply(from, { kind: 'pair_result', ok: true, hostId, hostName, permissions })
  }
  const paired = await pairedBefore(host, request)
  if (paired) return accept(paired.permissions)
  const { pairingToken: token } = host
  if (!token || !options.onPairing) return refuse('the host is not in pairing mode')
  const checked = await verifyPairRequest(token, request, host.now())
  if (!checked.ok) return refuse(checked.reason)
  const newcomer = newcomerOf(request)
  const { id: deviceId, name, platform } = newcomer
  // A device that nothing here could name could never be removed again either.
  if (!isPeerId(deviceId) || !name || !platform) return refuse('the request names no device')
  options.onPairing({
    deviceId,
    name,
    platform,
    code: checked.code,
    confirm(permissions, expiresAt) {
      // Forgotten first, so that the relay hears at once that pairing is over. A newer code is for another device.
      if (host.pairingToken === token) host.pairingToken = undefined
      host.usedToken = token
      host.admit(newcomer, { permissions, expiresAt })
      accept(permissions)
    },
    reject: () => refuse('the pairing was declined on the host'),
  })
}

/** The device that the last code let in asks again when the answer was lost, or crossed its second request. */
async function pairedBefore(host: HostContext, request: PairRequest): Promise<DeviceRecord | undefined> {
  const { usedToken, registry } = host
  if (!usedToken || !(await verifyPairRequest(usedToken, request, host.now())).ok) return undefined
  const device = registry.get(request.deviceId)
  return host.whyNotLive(device) || device?.publicKey !== request.publicKey ? undefined : device
}
