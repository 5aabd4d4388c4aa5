import type { DeviceView, RemoteStatus } from '../../../src/shared/bridge/index.ts'
import { formatWhen, type StatusInfo } from '../../text/index.ts'

export const DEVICE_PERMISSION_LABELS = {
  view: 'See progress and stop everything',
  start: 'Start, pause and cancel tasks',
  approve: 'Approve actions and answer questions',
  approve_consequential: 'Approve consequential actions (with the PIN)',
  manage: 'Turn automation on and off',
} as const satisfies Readonly<Record<DeviceView['permissions'][number], string>>

const NOTIFICATION_TOPIC_LABELS: Readonly<Record<string, string>> = {
  approvals: 'approvals and questions',
  progress: 'tasks starting',
  outcomes: 'how tasks end',
}

export function notificationTopics(topics: readonly string[]): string {
  return topics.map(topic => NOTIFICATION_TOPIC_LABELS[topic] ?? topic).join(', ') || 'nothing chosen'
}

export function remoteStatusLabel({ relayUrl, problem, online }: RemoteStatus): StatusInfo {
  if (!relayUrl) return { label: 'Off — no relay set', tone: 'idle', hollow: true }
  if (problem) return { label: 'Could not start', tone: 'danger' }
  return online
    ? { label: 'Online', tone: 'ok', lit: true }
    : { label: 'Connecting to the relay…', tone: 'attention', hollow: true }
}

export function deviceStatusLabel({ revoked, expired, lastSeenAt }: DeviceView): StatusInfo {
  if (revoked) return { label: 'Access revoked', tone: 'danger', hollow: true }
  if (expired) return { label: 'Access expired', tone: 'attention', hollow: true }
  return lastSeenAt
    ? { label: `Last seen ${formatWhen(lastSeenAt)}`, tone: 'ok' }
    : { label: 'Paired, not connected yet', tone: 'idle', hollow: true }
}
