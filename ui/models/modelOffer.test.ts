import { expect, test } from 'vitest'
import { sampleAi, sampleDownload, sampleModel } from '../testing/models.ts'
import { modelOffer } from './modelOffer.ts'

const failure = (code: string) => ({ phase: 'error', error: { code, message: '', retryable: true } }) as const

test.each([
  ['none has begun', [], 'small'],
  ['another one has begun', [sampleDownload({ modelId: 'large' })], 'large'],
  ['that one lost its connection', [sampleDownload({ modelId: 'large', ...failure('offline') })], 'large'],
  [
    'its engine doesn’t run here',
    [sampleDownload({ modelId: 'large', ...failure('runtime_check_failed') })],
    'small',
  ],
])('while %s, the offer is the right one', (_, tasks, id) => {
  const models = ['small', 'large'].map(id => sampleModel({ id }))
  const variantId = models[0]?.variants[0]?.id ?? ''
  const primary = { modelId: 'small', variantId, fit: 'cpu', memoryBytes: 0, reasons: [] } as const
  const runtime = { backend: 'cpu', supported: true, reason: '' } as const
  const recommendation = { summary: '', isPossible: true, primary, alternatives: [], runtime }
  const offer = modelOffer(
    sampleAi({ models, recommendation, tasks: tasks.map(task => ({ ...task, variantId })) }),
  )
  expect(offer?.model.id).toBe(id)
})
