import { createHash } from 'node:crypto'
import { join } from 'node:path'
import type { Json } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { onTestFinished } from 'vitest'
import { type AiNews, AiService, type AiServiceDeps } from '../service/AiService.ts'
import type { Backend, Catalog, CatalogModel, RuntimeBuild } from '../types/index.ts'
import { sampleCatalog, sampleCatalogModel } from './catalog.ts'
import { type FileHost, startFileHost } from './fileHost.ts'
import { sampleHardware } from './hardware.ts'
import { serverArchive } from './runtimeArchive.ts'
import { type ServerBuild, type ServerScript, standInServer } from './standInServer.ts'
import { writeAiFolder } from './writeAiFolder.ts'

const BUILD = 'b11960'

interface World {
  /** Models by their id, with how the played server behaves with them. */
  readonly models: Readonly<Record<string, ServerScript>>
  /** More about a model of the catalogue. */
  readonly about?: (id: string) => Partial<Omit<CatalogModel, 'variants'>>
  /** Builds that can be downloaded. */
  readonly builds?: readonly (readonly [Backend, ServerBuild])[]
  /** What is on the computer already; the others have to be downloaded. */
  readonly installed?: { readonly models?: readonly string[]; readonly runtimes?: readonly Backend[] }
  readonly deps?: Partial<AiServiceDeps>
  readonly settings?: Readonly<Record<string, Json>>
}

/** The AI service on a Windows computer with 16 GiB, whose downloads and servers are played on this one. */
export async function openAiWorld(world: World) {
  const dir = temporaryFolder()
  const host = await startFileHost()
  const settings = new Map<string, Json>(Object.entries(world.settings ?? {}))
  const catalog = catalogOf(host, world)
  const servers = layOut(dir, catalog, world)
  const log: string[] = []
  const news: AiNews[] = []
  const note = (message: string) => void log.push(message)
  const ai = new AiService({
    dir,
    catalog,
    settings: {
      getSetting: key => settings.get(key),
      setSetting: (key, value) => void settings.set(key, value),
    },
    log: { info: note, warn: note, error: note },
    appVersion: '1.2.3',
    autoBuiltIn: false,
    throttleMs: 5,
    detect: async () => sampleHardware(),
    ...world.deps,
  })
  ai.subscribe(event => news.push(event))
  onTestFinished(async () => {
    await ai.shutdown()
    await host.close()
  })
  return { ai, dir, host, settings, log, news, servers }
}

function catalogOf(host: FileHost, { models, about, builds = [] }: World): Catalog {
  return sampleCatalog(
    Object.entries(models).map(([id, script]) => {
      const content = contentOf(id, script)
      const variant = {
        url: host.add(`/${id}`, content),
        sizeBytes: content.length,
        sha256: digestOf(content),
      }
      return sampleCatalogModel({ id, ...about?.(id), variants: [variant] })
    }),
    {
      build: BUILD,
      builds: builds.map(([backend, about]): RuntimeBuild => {
        const assets = [serverArchive(host, `${backend}.tar.gz`, about)]
        return {
          id: `win-x64-${backend}`,
          os: 'windows',
          arch: 'x64',
          backend,
          assets,
          supportedByVelmora: true,
        }
      }),
    },
  )
}

/** The file names its model, so that no two have the same digest. */
function contentOf(id: string, script: ServerScript): Buffer {
  return Buffer.from(JSON.stringify({ id, ...script }))
}

function digestOf(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}

/** What earlier runs have left, with a server for each build. */
function layOut(dir: string, { models }: Catalog, { installed = {}, models: scripts }: World) {
  const servers = new Map(
    (installed.runtimes ?? []).map(backend => {
      return [backend, standInServer(join(dir, `runtimes/llama.cpp/${BUILD}-${backend}`))]
    }),
  )
  writeAiFolder(dir, {
    build: BUILD,
    runtimes: [...servers].map(([backend, { serverPath }]) => ({ backend, serverPath })),
    models: (installed.models ?? []).flatMap(modelId => {
      const variant = models.find(({ id }) => id === modelId)?.variants[0]
      const content = contentOf(modelId, scripts[modelId] ?? {})
      return variant ? [{ modelId, variantId: variant.id, sha256: variant.sha256, content }] : []
    }),
  })
  return servers
}
