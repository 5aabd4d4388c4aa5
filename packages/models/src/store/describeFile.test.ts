import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { type GGUFTypedMetadata, GGUFValueType, serializeGgufMetadata } from '@huggingface/gguf'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { describeFile } from './describeFile.ts'

const { STRING, UINT32, UINT64, ARRAY } = GGUFValueType

const INSTALLED = {
  modelId: 'old',
  variantId: 'q4_k_m',
  sha256: 'ab'.repeat(32),
  sizeBytes: 2_708_804_160,
  file: '',
  installedAt: '',
  verifiedAt: '',
  sourceUrl: 'https://example.org/old/Old-Q4_K_M.gguf',
}

test.each([
  ['every fourth layer remembers all', 4, { 'llama.full_attention_interval': 4 }, 32_768],
  ['the file lists what each layer remembers in', [0, 8, 0, 8], {}, 16_384],
])('A model’s memory for each token is known where %s', async (_, heads, more, kvBytesPerToken) => {
  const numbers = { 'llama.block_count': 32, 'llama.attention.key_length': 256, ...more }
  const counted = Object.entries({ ...numbers, 'llama.attention.value_length': 256 })
  const metadata = {
    version: { value: 3, type: UINT32 },
    tensor_count: { value: 0n, type: UINT64 },
    kv_count: { value: BigInt(counted.length + 3), type: UINT64 },
    'general.architecture': { value: 'llama', type: STRING },
    'llama.context_length': { value: 262_144n, type: UINT64 },
    'llama.attention.head_count_kv': Array.isArray(heads)
      ? { value: heads, type: ARRAY, subType: UINT32 }
      : { value: heads, type: UINT32 },
    ...Object.fromEntries(counted.map(([name, value]) => [name, { value, type: UINT32 }])),
  } as GGUFTypedMetadata
  const path = join(temporaryFolder(), 'old.gguf')
  writeFileSync(path, serializeGgufMetadata(metadata))
  const { model } = await describeFile(path, INSTALLED)
  expect(model).toMatchObject({ name: 'old', layers: 32, nativeContext: 262_144, kvBytesPerToken })
})
