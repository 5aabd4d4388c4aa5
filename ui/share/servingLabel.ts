import type { NodeStatus } from '../../src/shared/bridge/index.ts'
import type { StatusInfo } from '../text/index.ts'

const SERVING_LABELS: Readonly<Record<NodeStatus['state'], StatusInfo>> = {
  connected: { label: 'Serving your devices', tone: 'ok', lit: true },
  connecting: { label: 'Connecting…', tone: 'live', pulse: true },
  offline: { label: 'Offline', tone: 'attention' },
  error: { label: 'Not serving', tone: 'danger' },
  waiting: { label: 'Waiting', tone: 'attention', hollow: true },
  off: { label: 'Off', tone: 'idle', hollow: true },
}

export function servingLabel({ state, activeJob }: NodeStatus): StatusInfo {
  return state === 'connected' && activeJob
    ? { label: 'Answering a request', tone: 'live', lit: true, pulse: true }
    : SERVING_LABELS[state]
}
