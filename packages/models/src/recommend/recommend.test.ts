import { describe, expect, test } from 'vitest'
import { catalog, findVariant } from '../catalog/catalog.ts'
import { GIB, RTX_4060, sampleHardware } from '../testing/hardware.ts'
import type { Catalog, GpuInfo, HardwareInfo } from '../types/index.ts'
import { assess } from './assess.ts'
import { chooseBackend } from './chooseBackend.ts'
import { launchPlan } from './launchPlan.ts'
import { memoryNeeded } from './memoryNeeded.ts'
import { recommend } from './recommend.ts'

/** As it will be once Velmora's own model is published. */
const complete: Catalog = {
  ...catalog,
  models: catalog.models.map(model =>
    model.builtIn
      ? { ...model, variants: model.variants.map(variant => ({ ...variant, sha256: 'ab'.repeat(32) })) }
      : model,
  ),
}

function entry(modelId: string, variantId: string) {
  const found = findVariant(modelId, variantId, catalog)
  if (!found) throw new Error(`${modelId}:${variantId} is not in the catalogue.`)
  return found
}

describe('What computers use', () => {
  const old = { ...RTX_4060, driverVersion: '536.23' }
  const small: GpuInfo = { name: 'Small', vendor: 'intel', vramBytes: GIB }
  const amd: GpuInfo = { name: 'Radeon RX 7900', vendor: 'amd', vramBytes: 24 * GIB }
  test.for<[Partial<HardwareInfo>, Parameters<typeof chooseBackend>[1], string | null, string]>([
    [{ gpus: [RTX_4060] }, [], 'cuda', 'RTX 4060 with driver 581.57: using the CUDA build.'],
    [{ gpus: [old] }, [], 'vulkan', 'driver 536.23 is older than 580'],
    [{ gpus: [{ ...old, driverVersion: 'unknown' }] }, [], 'vulkan', 'its driver version is unknown'],
    [{ gpus: [small, amd] }, [], 'vulkan', 'Radeon RX 7900: using the Vulkan build.'],
    [{ gpus: [RTX_4060] }, ['cuda'], 'vulkan', 'RTX 4060: using the Vulkan build.'],
    [{ gpus: [RTX_4060] }, ['cuda', 'vulkan'], 'cpu', 'The graphics builds did not start'],
    [{ gpus: [small] }, [], 'cpu', 'No graphics card with at least 2 GB of its own memory was found'],
    [{}, ['cpu'], null, 'None of the llama.cpp builds started on this computer.'],
    [{ os: 'macos', arch: 'arm64' }, [], 'metal', 'Apple silicon'],
    [{ os: 'macos' }, [], null, 'Running models on an Intel Mac is not available'],
    [{ os: 'linux', gpus: [RTX_4060] }, [], 'cuda', 'using the CUDA build.'],
    [{ os: 'linux', gpus: [amd] }, [], 'vulkan', 'Radeon RX 7900: using the Vulkan build.'],
    [{ os: 'linux' }, [], 'cpu', 'No graphics card was found'],
    [{ os: 'linux', arch: 'arm64' }, [], null, 'Running models on Linux is not available in Velmora yet.'],
    [{ arch: 'arm64' }, [], null, 'Running models on Windows on ARM is not available'],
  ])('%j without %j: %s', ([fields, excluded, backend, reason]) => {
    const choice = chooseBackend(sampleHardware(fields), excluded)
    expect(choice).toMatchObject({ backend, supported: backend !== null })
    expect(choice.reason).toContain(reason)
  })
})

test('A graphics card of 8 GB gets the model that uses it best, and one of each other kind', () => {
  const hardware = sampleHardware({ gpus: [RTX_4060] })
  const { primary, alternatives, summary, all } = recommend(hardware, complete)
  expect(primary).toMatchObject({
    modelId: 'qwen3-4b',
    variantId: 'q8_0',
    fit: 'gpu',
    reasons: [
      'Fits in your 8 GB graphics memory with 0.7 GB to spare.',
      'Includes 8,192 tokens of conversation memory (1.1 GB).',
    ],
  })
  expect(summary).toBe(
    'Qwen3 4B (Q8_0) is the best fit for this computer: it runs entirely on your NVIDIA GeForce RTX 4060 and needs about 5.6 GB of memory.',
  )
  expect(alternatives.map(({ modelId, variantId }) => `${modelId} ${variantId}`)).toEqual([
    'velmora-orvessa-4b q4_k_m',
    'granite-4.2-3b q8_0',
    'ministral-3-3b q8_0',
    'qwen3-1.7b q8_0',
  ])
  expect(all).toHaveLength(37)

  const { model, variant } = entry('qwen3-8b', 'q4_k_m')
  expect(launchPlan(hardware, model, variant)).toMatchObject({
    fit: 'split',
    gpuLayers: 35,
    memoryBytes: 6_772_613_952,
  })
  expect(launchPlan(hardware, { ...model, layers: 0 }, variant).gpuLayers).toBe(0)
})

test('A model that can’t be had yet is not proposed', () => {
  const hardware = sampleHardware({ gpus: [{ ...RTX_4060, vramBytes: 6 * GIB }] })
  expect(recommend(hardware, complete).primary?.modelId).toBe('velmora-orvessa-4b')
  const { primary, alternatives } = recommend(hardware, catalog)
  expect(primary?.modelId).toBe('qwen3-4b')
  expect(alternatives.map(({ modelId }) => modelId)).not.toContain('velmora-orvessa-4b')
})

test.for<[string, Partial<HardwareInfo>, string | undefined, string]>([
  ['no card', {}, 'qwen3-4b q4_k_m', 'it runs on the processor'],
  ['a Mac', { os: 'macos', arch: 'arm64' }, 'granite-4.2-8b q4_k_m', 'entirely on your Apple GPU'],
  ['Linux', { os: 'linux' }, 'qwen3-4b q4_k_m', 'it runs on the processor'],
  ['Linux on ARM', { os: 'linux', arch: 'arm64' }, undefined, 'Running models on Linux is not available'],
  [
    'a full disk',
    { freeDiskBytes: GIB },
    undefined,
    'the disk is too full to download one: free at least 1.7 GB',
  ],
  ['little memory', { ramBytes: 6.5 * GIB }, undefined, 'Only models with extra license conditions fit'],
  ['hardly any memory', { ramBytes: 4 * GIB }, undefined, '(about 0 GB usable for models)'],
])('The advice for a computer with %s', ([, fields, best, summary]) => {
  const advice = recommend(sampleHardware(fields), catalog)
  expect(advice.primary ? `${advice.primary.modelId} ${advice.primary.variantId}` : undefined).toBe(best)
  expect(advice.summary).toContain(summary)
})

test('A conversation counts from 256 tokens up to what the model understands, with a cautious guess where unknown', () => {
  const { model, variant } = entry('gemma-4-e4b', 'q4_0')
  expect(memoryNeeded(model, variant, 10).context).toBe(256)
  expect(memoryNeeded(model, variant, 10 ** 9).context).toBe(131_072)
  const hardware = sampleHardware({ ramBytes: 64 * GIB })
  expect(assess(model, variant, hardware, chooseBackend(hardware)).reasons).toEqual([
    'Runs on the processor using 7.3 GB of the 45 GB of memory available for models; replies are slow.',
    'Includes 8,192 tokens of conversation memory (2 GB).',
    'The conversation memory is a cautious estimate, because the exact figure for this model is not known.',
  ])
})
