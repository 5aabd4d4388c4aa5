import { expect, test } from 'vitest'
import type { AiStatus, NodeStatus } from '../../src/shared/bridge/index.ts'
import { modelSummary } from './modelSummary.ts'

const NONE = { modelId: null, variantId: null }
const QWEN = { modelId: 'qwen3.5-4b', variantId: 'q4' }
const DOWNLOAD = { phase: 'downloading', label: 'Qwen3.5 9B', bytes: 0, total: 0 } as const
const IDLE: AiStatus = {
  server: { state: 'stopped', ...NONE },
  models: [{ id: 'qwen3.5-4b', name: 'Qwen3.5 4B', builtIn: false }],
  installed: [],
  selected: null,
  tasks: [],
}
const SHARED: NodeStatus = { enabled: true, state: 'connected', reason: '' }
const installed = { ...QWEN, name: 'Qwen3.5 4B' }

test.for<[Partial<AiStatus> | null, NodeStatus | null, string]>([
  [null, null, 'attention: Choose a free model for this computer'],
  [{}, null, 'attention: Choose a free model for this computer'],
  [{ installed: [installed] }, null, 'attention: A model is downloaded · load one to start'],
  [{ installed: [installed, installed] }, null, 'attention: 2 models are downloaded · load one to start'],
  [{ server: { state: 'starting', ...QWEN } }, null, 'live: Loading Qwen3.5 4B…'],
  [{ server: { state: 'ready', ...QWEN } }, null, 'ok: Qwen3.5 4B · on this computer'],
  [
    { server: { state: 'ready', ...QWEN } },
    SHARED,
    'ok: Qwen3.5 4B · on this computer, shared with your devices',
  ],
  [{ server: { state: 'ready', modelId: 'own', variantId: 'q8' } }, null, 'ok: own · on this computer'],
  [
    { server: { state: 'error', ...QWEN }, installed: [installed] },
    null,
    'attention: A model is downloaded · load one to start',
  ],
  [{ server: { state: 'ready', ...QWEN }, tasks: [DOWNLOAD] }, null, 'live: Downloading Qwen3.5 9B · 0%'],
  [{ tasks: [{ ...DOWNLOAD, bytes: 2, total: 3 }] }, null, 'live: Downloading Qwen3.5 9B · 67%'],
])('%j', ([ai, node, summary]) => {
  const { tone, label } = modelSummary(ai && { ...IDLE, ...ai }, node)
  expect(`${tone}: ${label}`).toBe(summary)
})
