import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { catalog, findBuiltIn } from '../catalog/catalog.ts'
import { writeAiFolder } from './writeAiFolder.ts'

/** Where a real llama.cpp server is, if there is one for tests; `undefined` skips those that need it. */
export const llamaServer = process.env.VELMORA_TEST_LLAMA_SERVER || undefined

/** An AI folder in which Velmora's own model is one of the tiny ones beside the server: "finish" or "chat". */
export function installRealModel(dir: string, name: 'finish' | 'chat'): void {
  const own = findBuiltIn(catalog)
  if (!llamaServer || !existsSync(llamaServer) || !own)
    throw new Error('VELMORA_TEST_LLAMA_SERVER names no llama.cpp server.')
  writeAiFolder(dir, {
    build: catalog.runtime.build,
    runtimes: [{ backend: 'cpu', serverPath: llamaServer }],
    models: [
      {
        modelId: own.model.id,
        variantId: own.variant.id,
        sha256: own.variant.sha256,
        content: readFileSync(join(dirname(llamaServer), `${name}.gguf`)),
      },
    ],
  })
}
