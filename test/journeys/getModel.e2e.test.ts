import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { type FileHost, startFileHost } from '@velmora/download/testing'
import {
  llamaServer,
  pack,
  sampleCatalog,
  sampleCatalogModel,
  sampleHardware,
  writeAiFolder,
} from '@velmora/models/testing'
import { expect, onTestFinished } from 'vitest'
import type { Desktop } from '../support/desktop.ts'
import { aiFolder, test } from './journey.ts'

test.skipIf(!llamaServer)(
  'somebody gets the model that suits their computer, tries it and gives it a task',
  async ({ desktop, start }) => {
    const { person } = await start({
      user: 'without a model',
      model: [],
      env: { VELMORA_AI_TEST_COMPUTER: await computerWithStore(desktop) },
    })
    await person.press('A model is downloaded · load one to start')
    await person.sees('Best for this computer', 'Tiny Chat', 'No model is running.')
    await person.press('Get it · 1 MB')
    await person.sees('Get Tiny Chat?', 'Runs on the processor, slower', 'Test License.')
    await person.press('I have read the Test License and accept its conditions.')
    await person.press('Download 1 MB')
    await person.sees('Downloads', 'Tiny Chat', 'Downloaded and verified')

    await person.press('Run')
    await person.sees('Running now', 'Tiny Chat', 'Ready', 'on the processor')
    await person.types('What can you do?\n', 'Try it')
    await person.sees('console.log', 'tok/s), on this computer.')
    await person.press('Speed test')
    await person.sees('Speed on this computer', 'Tiny Chat', 'tok/s')

    await person.press('Switch to it')
    await person.sees('Running now', 'Tiny Worker', 'Ready')
    await person.keys('ctrl+n')
    await person.sees('Tiny Worker · on this computer')
    await person.types('Say hello\n')
    await person.sees('Say hello', 'Answered', 'Hello from a model on this computer.')
  },
)

test.skipIf(!llamaServer)(
  'somebody new gets a free model over a bad connection, and it does their first task',
  async ({ desktop, start }) => {
    const { person, service } = await start({
      user: 'new',
      model: [],
      env: { VELMORA_AI_TEST_COMPUTER: await emptyComputer(desktop) },
    })
    await person.press('Get started')
    await person.sees(
      'Choose your AI',
      'A free model for this computer',
      'Tiny Worker runs on your processor.',
    )
    await person.press('Download 6 MB')
    await person.sees('The downloaded file did not match its published SHA-256')
    await person.press('Retry')
    for (let step = 0; step < 3; step++) await person.press('Continue')
    await person.types('Say hello', 'Your first task')
    await person.sees('Tiny Worker runs on this computer.')
    await person.press('Run')
    await person.sees('Say hello', 'Answered', 'Hello from a model on this computer.')
    expect(service.requests).toEqual([])
  },
)

/**
 * This computer without its graphics cards and before anything was downloaded. The engine, in an archive like the
 * published ones, and the model are real. The engine's connection breaks off once, and the model comes with a wrong bit.
 */
async function emptyComputer(desktop: Desktop): Promise<string> {
  const [engines, models] = [await startFileHost(), await startFileHost()]
  onTestFinished(async () => {
    await engines.close()
    await models.close()
  })
  const server = llamaServer ?? ''
  const [, build] = /build (\d+)/.exec(spawnSync(server, ['--version']).stderr.toString()) ?? []
  const release = join(desktop.home, 'release')
  const folder = join(release, `llama-b${build}`)
  cpSync(server, join(folder, 'llama-server'))
  writeFileSync(join(folder, 'libllama.so.0'), '')
  symlinkSync('libllama.so.0', join(folder, 'libllama.so'))
  const archive = pack(engines, `llama-b${build}-bin-ubuntu-x64.tar.gz`, release)
  const packed = new Uint8Array(await (await fetch(archive.url)).arrayBuffer())
  engines.misbehave((_, response) => {
    response.writeHead(200, { 'content-length': packed.length })
    response.write(packed.subarray(0, packed.length / 2), () => response.destroy())
  })

  const content = readFileSync(join(dirname(server), 'finish.gguf'))
  const worker = sampleCatalogModel({
    id: 'worker',
    name: 'Tiny Worker',
    variants: [{ url: models.add('/worker', content), sizeBytes: content.length, sha256: digestOf(content) }],
  })
  const wrong = Buffer.from(content)
  wrong.writeUInt8(wrong.readUInt8(1000) ^ 1, 1000)
  models.misbehave((_, response) => void response.end(wrong))

  const catalog = sampleCatalog([worker], {
    build: `b${build}`,
    builds: [
      {
        id: 'linux-x64-cpu',
        os: 'linux',
        arch: 'x64',
        backend: 'cpu',
        assets: [archive],
        supportedByVelmora: true,
      },
    ],
  })
  const file = join(desktop.home, 'computer.json')
  writeFileSync(file, JSON.stringify({ hardware: { gpus: [] }, catalog }))
  return file
}

/** A Windows computer with one model, and a store that has another. Both are real, and come from this computer. */
async function computerWithStore(desktop: Desktop): Promise<string> {
  const host = await startFileHost()
  onTestFinished(() => host.close())
  const server = llamaServer ?? ''
  const read = (name: string) => readFileSync(join(dirname(server), name))
  const chat = modelOf({ id: 'chat', name: 'Tiny Chat', content: read('chat.gguf'), host })
  const worker = modelOf({ id: 'worker', name: 'Tiny Worker', content: read('finish.gguf'), host })
  const catalog = sampleCatalog([chat, worker], {
    builds: [
      { id: 'win-x64-cpu', os: 'windows', arch: 'x64', backend: 'cpu', assets: [], supportedByVelmora: true },
    ],
  })
  const [{ id: variantId, sha256 }] = worker.variants
  writeAiFolder(aiFolder(desktop), {
    build: catalog.runtime.build,
    runtimes: [{ backend: 'cpu', serverPath: server }],
    models: [{ modelId: worker.id, variantId, sha256, content: read('finish.gguf') }],
  })
  const file = join(desktop.home, 'computer.json')
  writeFileSync(file, JSON.stringify({ hardware: sampleHardware(), catalog }))
  return file
}

function modelOf(model: {
  readonly id: string
  readonly name: string
  readonly content: Uint8Array
  readonly host: FileHost
}) {
  const { id, name, content, host } = model
  const { license, ...fields } = sampleCatalogModel({ id, name, tradeoffs: 'Answers everything alike.' })
  return sampleCatalogModel({
    ...fields,
    license: {
      ...license,
      name: 'Test License',
      restrictions: ['For tests only.'],
      requiresAcceptance: true,
    },
    variants: [
      {
        url: host.add(`/${id}`, content),
        sizeBytes: content.length,
        sha256: digestOf(content),
      },
    ],
  })
}

function digestOf(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
