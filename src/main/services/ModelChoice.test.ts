import { createDefaultOperatorAgent } from '@velmora/core'
import { expect, test } from 'vitest'
import type { AiSource } from '../../shared/bridge/index.ts'
import { ModelChoice } from './ModelChoice.ts'

const operator = createDefaultOperatorAgent(new Date().toISOString())
const other = { ...operator, id: 'other', model: { ...operator.model, model: 'claude-other' } }

test('the model runs where the user chose, and a key counts as soon as it is there', () => {
  let source: AiSource = 'byok'
  let key: string | undefined
  let arrival: string | undefined
  let trouble: string | undefined
  const models = new ModelChoice({ anthropicKey: () => key, keyTrouble: () => trouble })
  expect(models.modelFor(operator).ready()).toMatchObject({
    ok: false,
    reason: expect.stringContaining('No model is running on this computer.'),
  })

  models.setAccess({
    source: () => source,
    localEndpoint: () => undefined,
    localArrival: () => arrival,
    localTrouble: () => trouble,
  })
  const onOwnKey = models.modelFor(operator)
  expect(onOwnKey.ready()).toMatchObject({ ok: false, passes: 'model_off' })
  trouble = 'The keyring is locked.'
  expect(onOwnKey.ready()).toEqual({ ok: false, reason: trouble, passes: 'model_off' })
  trouble = undefined
  key = 'sk-test'
  expect(onOwnKey.ready()).toEqual({ ok: true })
  expect(models.modelFor({ ...operator, id: 'third' })).toBe(onOwnKey)
  expect(models.modelFor(other).model).toBe('claude-other')

  source = 'local'
  expect(models.modelFor(operator).id).toBe('local')
  trouble = 'Close some programs.'
  expect(models.modelFor(operator).ready()).toMatchObject({ reason: trouble, passes: 'model_off' })
  arrival = 'Qwen3 4B is starting.'
  expect(models.modelFor(operator).ready()).toMatchObject({ reason: arrival, passes: 'model_loading' })
  expect(models.modelFor(other)).toBe(models.modelFor(operator))
})
