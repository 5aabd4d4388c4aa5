import { bool, int2, oneOf, str, strArray } from '@velmora/ground/validate'
import { DEVICE_LIMITS, PIN_RANGE } from '@velmora/remote-host/types'
import { type DeviceMethods, PUSH_MODES } from '../../shared/bridge/index.ts'
import type { RemoteHostManager } from '../remote/RemoteHostManager.ts'
import { deviceId } from './ids.ts'
import type { Handlers } from './registerIpc.ts'

/** Remote control, and the devices that have it. */
export function deviceMethods(remote: RemoteHostManager): Handlers<DeviceMethods> {
  const { devices, questions, pairing } = remote
  return {
    getRemoteStatus: () => remote.status(),
    setRelayUrl: url => remote.setRelayUrl(textOrNull(url, 'The relay address', DEVICE_LIMITS.relayUrl)),
    setRemotePin: pin => remote.setPin(pin === null ? null : str(pin, 'The PIN', { max: PIN_RANGE[1] })),
    setPushSender: (mode, contact) =>
      remote.setPush(
        oneOf(mode, 'How notifications are sent', PUSH_MODES),
        textOrNull(contact ?? null, 'The contact', DEVICE_LIMITS.pushContact),
      ),
    startPairing: () => pairing.start(),
    cancelPairing: () => pairing.cancel(),

    listDevices: () => devices.list(),
    renameDevice: (id, name) => devices.rename(deviceId(id), str(name, 'The name', { max: 120 })),
    setDevicePermissions: (id, permissions) =>
      devices.setPermissions(deviceId(id), strArray(permissions, 'The permissions', 5, 40)),
    setDeviceNotifications: (id, enabled) =>
      devices.setNotifications(deviceId(id), bool(enabled, 'Notifications')),
    setDeviceExpiry: (id, days) =>
      devices.setExpiry(deviceId(id), days === null ? null : int2(days, 'The number of days', 0, 3650)),
    revokeDevice: id => devices.revoke(deviceId(id)),
    removeDevice: id => devices.remove(deviceId(id)),
    testDeviceNotification: id => remote.testDeviceNotification(deviceId(id)),

    listDeviceApprovals: () => questions.approvalViews(),
    answerDeviceApproval: (id, allow) => questions.answerApproval(deviceId(id), bool(allow, 'The answer')),
  }
}

function textOrNull(value: unknown, name: string, max: number): string | null {
  return value === null ? null : str(value, name, { min: 0, max })
}
