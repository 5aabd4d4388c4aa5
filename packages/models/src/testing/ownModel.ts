import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { catalog, findBuiltIn } from '../catalog/catalog.ts'
import { type ServerScript, standInServer } from './standInServer.ts'
import { writeAiFolder } from './writeAiFolder.ts'

/** Where a real llama.cpp server is, if there is one for tests; `undefined` skips those that need it. */
export const llamaServer = process.env.VELMORA_TEST_LLAMA_SERVER || undefined

/** An AI folder in which Velmora's own model is one of the tiny ones beside the server: "finish" or "chat". */
export function installRealModel(dir: string, name: 'finish' | 'chat'): void {
  if (!llamaServer || !existsSync(llamaServer))
    throw new Error('VELMORA_TEST_LLAMA_SERVER names no llama.cpp server.')
  installOwnModel(dir, llamaServer, readFileSync(join(dirname(llamaServer), `${name}.gguf`)))
}

/** One in which it behaves as the script says, with a program in llama.cpp's place. */
export function installPlayedModel(dir: string, script: ServerScript): void {
  const { serverPath } = standInServer(join(dir, 'runtimes/llama.cpp/played'))
  installOwnModel(dir, serverPath, Buffer.from(JSON.stringify(script)))
}

function installOwnModel(dir: string, serverPath: string, content: Uint8Array): void {
  const own = findBuiltIn(catalog)
  if (!own) throw new Error('The catalogue lacks Velmora’s own model.')
  writeAiFolder(dir, {
    build: catalog.runtime.build,
    runtimes: [{ backend: 'cpu', serverPath }],
    models: [{ modelId: own.model.id, variantId: own.variant.id, sha256: own.variant.sha256, content }],
  })
}
