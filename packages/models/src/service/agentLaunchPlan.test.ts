import { expect, test } from 'vitest'
import { catalog, findVariant } from '../catalog/catalog.ts'
import { GIB, RTX_4060, sampleHardware } from '../testing/hardware.ts'
import { agentLaunchPlan } from './agentLaunchPlan.ts'

test.for([
  ['keeps all layers on a large card', 24, 32_768, 'all'],
  ['gives up a few layers of a small one, so that a task has room', 8, 16_384, 33],
] as const)('A model that does tasks %s', ([, gigabytes, context, gpuLayers]) => {
  const entry = findVariant('qwen3-4b', 'q8_0', catalog)
  if (!entry) throw new Error('The catalogue lacks the model.')
  const hardware = sampleHardware({ gpus: [{ ...RTX_4060, vramBytes: gigabytes * GIB }] })
  expect(agentLaunchPlan(entry, hardware, { backend: 'cuda' })).toMatchObject({ context, gpuLayers })
})
