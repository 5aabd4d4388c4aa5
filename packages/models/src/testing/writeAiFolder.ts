import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { Backend } from '../types/index.ts'

interface Content {
  readonly models?: readonly {
    readonly modelId: string
    readonly variantId: string
    /** As the catalogue has it; the file itself may be another one. */
    readonly sha256: string
    readonly content: Uint8Array
  }[]
  /** The first one is active. */
  readonly runtimes?: readonly { readonly backend: Backend; readonly serverPath: string }[]
  /** The release that the runtimes come from. */
  readonly build: string
}

/** Writes an AI folder as earlier runs of Velmora would have left it. */
export function writeAiFolder(dir: string, { models = [], runtimes = [], build }: Content): void {
  const now = new Date().toISOString()
  const write = (path: string, content: string | Uint8Array) => {
    mkdirSync(dirname(join(dir, path)), { recursive: true })
    writeFileSync(join(dir, path), content)
  }
  const installed = models.map(({ content, ...model }) => {
    const file = `models/${model.sha256}.gguf`
    write(file, content)
    return { ...model, file, sizeBytes: content.length, installedAt: now, verifiedAt: now, sourceUrl: '' }
  })
  write('installed.json', JSON.stringify({ v: 1, models: installed }))
  const records = runtimes.map(({ backend, serverPath }) => ({
    id: `${build}-${backend}`,
    build,
    backend,
    buildId: `win-x64-${backend}`,
    dir: dirname(serverPath),
    serverPath,
    version: null,
    devices: [],
    installedAt: now,
    checkedAt: now,
  }))
  const active = records[0]?.id ?? null
  write('runtimes/state.json', JSON.stringify({ v: 1, runtimes: records, active, failures: [] }))
}
