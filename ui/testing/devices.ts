import type { DeviceView, NodeStatus, RemoteStatus } from '../../src/shared/bridge/index.ts'
import { minutesAgo } from './samples.ts'

export const NODE_OFF: NodeStatus = {
  enabled: false,
  state: 'off',
  reason: 'Off. Your other devices cannot use this computer’s model.',
  missing: [],
  deviceId: null,
  apiOrigin: 'https://account.velmora.example',
  routingEnabled: true,
  served: 0,
  lastRequestAt: null,
  activeJob: null,
}

export const REMOTE_OFF: RemoteStatus = {
  relayUrl: null,
  relayFromEnv: false,
  running: false,
  online: false,
  problem: null,
  unreachable: null,
  pinSet: false,
  push: {
    mode: 'direct',
    modeFromEnv: false,
    contact: 'mailto:ana@example.com',
    ready: false,
    problem: null,
  },
  pairing: null,
}

export const REMOTE_ONLINE: RemoteStatus = {
  ...REMOTE_OFF,
  relayUrl: 'wss://relay.example.com',
  running: true,
  online: true,
  pinSet: true,
  push: { ...REMOTE_OFF.push, ready: true },
}

export function sampleDevice(changes: Partial<DeviceView> = {}): DeviceView {
  return {
    id: 'phone-1',
    name: 'Ana’s phone',
    platform: 'Android 16, Chrome',
    source: 'account',
    permissions: ['view', 'start', 'approve', 'approve_consequential'],
    pairedAt: minutesAgo(60 * 24 * 12),
    lastSeenAt: minutesAgo(4),
    expiresAt: null,
    expired: false,
    revoked: false,
    notificationsAllowed: true,
    notifications: {
      topics: ['approvals', 'outcomes'],
      details: true,
      since: minutesAgo(60 * 24 * 12),
      lastSentAt: minutesAgo(38),
      lastError: null,
    },
    keyRotatedAt: null,
    ...changes,
  }
}

/** One in daily use, one whose access has an end, and one that was shut out. */
export function sampleDevices(): readonly DeviceView[] {
  return [
    sampleDevice(),
    sampleDevice({
      id: 'laptop-1',
      name: 'Studio laptop',
      platform: 'macOS 15, Safari',
      source: 'pairing',
      permissions: ['view', 'start'],
      lastSeenAt: minutesAgo(60 * 20),
      expiresAt: minutesAgo(-60 * 24 * 6),
      notifications: null,
    }),
    sampleDevice({ id: 'old-1', name: 'Old tablet', platform: 'iPadOS 17, Safari', revoked: true }),
  ]
}
