import { expect, test, vi } from 'vitest'
import { localModels } from '../testing/openCode.ts'
import { CodeModels, type LocalModels } from './CodeModels.ts'

const endpoint = { baseUrl: 'http://127.0.0.1:1/v1', apiKey: 'key', model: 'm', context: 4_096 }
const choice = { modelId: 'small', variantId: 'q4' }

/** A model that is installed, and runs once it was loaded. */
function sleeping(change: Partial<ReturnType<LocalModels['status']>> = {}) {
  const running = localModels([{ ...choice, endpoint }])
  let loaded = false
  const load = vi.fn(async () => {
    loaded = true
  })
  const server = { state: 'stopped', modelId: null, variantId: null } as const
  const ai: LocalModels = {
    localEndpoints: () => (loaded ? running.localEndpoints() : []),
    status: () => ({ ...running.status(), server, ...change }),
    load,
    loadCompanion: load,
  }
  return {
    models: new CodeModels({ ai, anthropicKey: () => undefined, spent() {} }),
    load,
    wake: () => void load(),
  }
}

test('running models come first, then those for code, and Claude last', () => {
  const models = localModels([{ modelId: 'plain', variantId: 'q4', endpoint }])
  const about = { parameters: 1, uncensored: false }
  const ai: LocalModels = {
    ...models,
    status: () => ({
      ...models.status(),
      models: [
        { ...about, id: 'plain', name: 'Plain', coding: false },
        { ...about, id: 'coder', name: 'Coder', coding: true },
        { ...about, id: 'asleep', name: 'Asleep', coding: false },
      ],
      installed: ['asleep', 'unknown', 'coder', 'plain'].map(modelId => {
        return { modelId, variantId: 'q4', sizeBytes: 5 }
      }),
    }),
  }
  const options = new CodeModels({ ai, anthropicKey: () => undefined, spent() {} }).list()
  expect(options.map(({ label }) => label)).toEqual([
    ...['Plain', 'Coder', 'Asleep'],
    ...['Claude Opus 5.5', 'Claude Sonnet 5.5', 'Claude Haiku 5.5'],
  ])
  expect(options[1]).toMatchObject({ key: 'local:coder:q4', running: false, available: true, sizeBytes: 5 })
  expect(options[3]).toMatchObject({ available: false, reason: 'Add your Anthropic key in Settings.' })
})

test('a model that sleeps is started once', async () => {
  const { models, load } = sleeping()
  expect(await models.target('local:small:q4')).toEqual({ kind: 'local', ...endpoint })
  await models.useModel('local:small:q4')
  expect(load.mock.calls).toEqual([['small', 'q4']])
})

test('a model that is starting is waited for', async () => {
  const { models, load, wake } = sleeping({ companionLoading: 'small:q4' })
  const target = models.target('local:small:q4')
  setTimeout(wake, 100)
  expect(await target).toMatchObject({ kind: 'local' })
  expect(load).toHaveBeenCalledTimes(1)
})

test('the main model that failed is loaded again as the main one', async () => {
  const { models, load } = sleeping({ server: { ...choice, state: 'error' } })
  await models.useModel('local:small:q4')
  expect(load.mock.calls).toEqual([['small', 'q4', { remember: false }]])
})

test('what is no model is refused', async () => {
  const { models } = sleeping()
  await expect(models.target('local:Small:q4')).rejects.toThrow('Choose a model.')
  await expect(models.useModel('small')).rejects.toThrow('That is not a model.')
  await expect(models.target('anthropic:toString')).rejects.toThrow('That Claude model is not offered.')
})
