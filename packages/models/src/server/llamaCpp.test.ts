import { dirname, join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { LlamaServer } from './LlamaServer.ts'

const serverPath = process.env.VELMORA_TEST_LLAMA_SERVER

test.skipIf(!serverPath)('The real llama.cpp loads a model and streams its answer', async () => {
  const server = new LlamaServer({ serverPath: serverPath ?? '' })
  onTestFinished(() => server.stop())
  await server.start({
    modelPath: join(dirname(serverPath ?? ''), 'chat.gguf'),
    modelId: 'tiny',
    variantId: 'q8_0',
    sha256: '',
    context: 4096,
    gpuLayers: 0,
  })
  let answer = ''
  for await (const chunk of server.chat({ messages: [{ role: 'user', content: 'Hello' }], maxTokens: 400 })) {
    if (chunk.type === 'delta') answer += chunk.content ?? ''
    else expect(chunk.usage?.completionTokens).toBeGreaterThan(10)
  }
  expect(answer).toContain('```')
})
