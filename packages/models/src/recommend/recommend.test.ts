import { describe, expect, test } from 'vitest'
import { catalog, findVariant } from '../catalog/catalog.ts'
import { agentLaunchPlan } from '../service/agentLaunchPlan.ts'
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

/** Memory, graphics memory, and what is offered: the model, where it runs, and how fast it answers. */
test.for<[number, number, string]>([
  [4, 0, 'nothing'],
  [7.6, 0, 'lfm3-1.7b q4_k_m cpu moderate'],
  [8, 0, 'lfm3-1.7b q4_k_m cpu moderate'],
  [16, 0, 'qwen3-4b q4_k_m cpu moderate'],
  [32, 0, 'gpt-oss-20b mxfp4 cpu moderate'],
  [64, 0, 'qwen3.6-35b-a3b q4_k_m cpu moderate'],
  [128, 0, 'qwen3.6-35b-a3b q4_k_m cpu moderate'],
  [16, 4, 'granite-4.2-3b q4_k_m split moderate'],
  [16, 6, 'granite-4.2-3b q4_k_m gpu fast'],
  [16, 8, 'qwen3-4b q5_k_m gpu fast'],
  [32, 12, 'qwen3.6-35b-a3b q4_k_m split moderate'],
  [64, 16, 'qwen3.6-35b-a3b q4_k_m split moderate'],
  [64, 24, 'qwen3.6-35b-a3b q4_k_m gpu fast'],
])('A computer with %i GB and a card of %i GB is offered %s', ([ram, vram, offered]) => {
  const gpus = vram > 0 ? [{ ...RTX_4060, vramBytes: vram * GIB }] : []
  const hardware = sampleHardware({ ramBytes: ram * GIB, gpus })
  const { primary } = recommend(hardware, catalog)
  const words = primary && [primary.modelId, primary.variantId, primary.fit, primary.speed].join(' ')
  expect(words ?? 'nothing').toBe(offered)
  if (primary?.fit !== 'gpu') return
  // Tasks leave it there.
  const plan = agentLaunchPlan(entry(primary.modelId, primary.variantId), hardware, { backend: 'cuda' })
  expect(plan.gpuLayers).toBe('all')
})

test('A better computer is never offered a far lesser model', () => {
  const sizes = [0, 3, 4, 6, 8, 12, 16, 24]
  const offers = [8, 16, 24, 32, 64].map(ram =>
    sizes.map(vram => {
      const gpus = vram > 0 ? [{ ...RTX_4060, vramBytes: vram * GIB }] : []
      const { primary } = recommend(sampleHardware({ ramBytes: ram * GIB, gpus }), catalog)
      return catalog.models.find(({ id }) => id === primary?.modelId)?.parameters ?? 0
    }),
  )
  offers.forEach((row, i) => {
    row.forEach((parameters, j) => {
      const lesser = Math.max(row[j - 1] ?? 0, offers[i - 1]?.[j] ?? 0)
      expect(parameters, `row ${i}, card of ${sizes[j]} GB`).toBeGreaterThan(0.9 * lesser)
    })
  })
})

test('An offer says why, and names one of each other kind', () => {
  const hardware = sampleHardware({ gpus: [RTX_4060] })
  const { primary, alternatives, summary, all } = recommend(hardware, complete)
  expect(primary?.reasons).toEqual([
    'Fits in your 8 GB graphics memory with 2.8 GB to spare.',
    'Includes 16,384 tokens of conversation memory (0.5 GB).',
  ])
  expect(summary).toBe(
    'Velmora Orvessa 4B (Q4_K_M) is the best fit for this computer: it runs entirely on your NVIDIA GeForce RTX 4060 and needs about 3.5 GB of memory.',
  )
  expect(alternatives.map(({ modelId, variantId }) => `${modelId} ${variantId}`)).toEqual([
    'qwen3-4b q5_k_m',
    'ministral-3-8b q4_k_m',
    'qwen3-8b q4_k_m',
    'granite-4.2-3b q4_k_m',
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
  expect(primary?.modelId).toBe('granite-4.2-3b')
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
  ['little memory', { ramBytes: 6.5 * GIB }, 'lfm3-1.7b q4_k_m', 'LFM3 1.7B (Q4_K_M) is the best fit'],
  ['hardly any memory', { ramBytes: 4 * GIB }, undefined, 'Too little memory for a model; use a key.'],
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
