import { expect, test } from 'vitest'
import type { AiStatus, NodeStatus } from '../../src/shared/bridge/index.ts'
import { NODE_OFF } from '../testing/devices.ts'
import { sampleAi, sampleDownload, sampleInstalled, sampleServer } from '../testing/models.ts'
import { modelSummary } from './modelSummary.ts'

const QWEN = { modelId: 'qwen3.5-4b', variantId: 'q4' }
const download = sampleDownload({ label: 'Qwen3.5 9B', total: 0 })
const installed = sampleInstalled(QWEN)
const SHARED: NodeStatus = { ...NODE_OFF, enabled: true, state: 'connected' }

test.for<[Partial<AiStatus> | null, NodeStatus | null, string]>([
  [null, null, 'attention: Choose a free model for this computer'],
  [{}, null, 'attention: Choose a free model for this computer'],
  [{ installed: [installed] }, null, 'attention: A model is downloaded · load one to start'],
  [{ installed: [installed, installed] }, null, 'attention: 2 models are downloaded · load one to start'],
  [{ server: sampleServer({ state: 'starting', ...QWEN }) }, null, 'live: Loading Qwen3.5 4B…'],
  [{ server: sampleServer({ state: 'ready', ...QWEN }) }, null, 'ok: Qwen3.5 4B · on this computer'],
  [
    { server: sampleServer({ state: 'ready', ...QWEN }) },
    SHARED,
    'ok: Qwen3.5 4B · on this computer, shared with your devices',
  ],
  [
    { server: sampleServer({ state: 'ready', modelId: 'own', variantId: 'q8' }) },
    null,
    'ok: own · on this computer',
  ],
  [
    { server: sampleServer({ state: 'error', ...QWEN }), installed: [installed] },
    null,
    'attention: A model is downloaded · load one to start',
  ],
  [
    { server: sampleServer({ state: 'ready', ...QWEN }), tasks: [download] },
    null,
    'live: Downloading Qwen3.5 9B · 0%',
  ],
  [{ tasks: [{ ...download, bytes: 2, total: 3 }] }, null, 'live: Downloading Qwen3.5 9B · 67%'],
])('%j', ([ai, node, summary]) => {
  const { tone, label } = modelSummary(ai && sampleAi(ai), node)
  expect(`${tone}: ${label}`).toBe(summary)
})

test('Where no model can run, the summary leads to the key', () => {
  const runtime = { backend: null, supported: false, reason: '' }
  const recommendation = { summary: 'Not here.', isPossible: false, primary: null, alternatives: [], runtime }
  expect(modelSummary(sampleAi({ recommendation }), null)).toMatchObject({
    label: 'Add your Anthropic key',
    isAboutKey: true,
  })
})

test('Where tasks go to Anthropic, the summary says so, with a loaded model and without one', () => {
  const loaded = sampleAi({ server: sampleServer({ state: 'ready', ...QWEN }) })
  for (const ai of [loaded, sampleAi({})])
    expect(modelSummary(ai, null, { set: true, problem: null })).toMatchObject({
      label: 'Claude · your Anthropic key',
      tone: 'ok',
    })
  const locked = { set: false, problem: 'A saved key exists but your keyring is not available right now.' }
  expect(modelSummary(sampleAi({}), null, locked).label).toBe('Your Anthropic key can’t be read now')
})
