import { join } from 'node:path'
import { startFileHost } from '@velmora/download/testing'
import type { Json } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { onTestFinished } from 'vitest'
import { type AiNews, AiService, type AiServiceDeps } from '../service/AiService.ts'
import type { Backend, Catalog } from '../types/index.ts'
import { sampleHardware } from './hardware.ts'
import { contentOf, type Offer, PLAYED_BUILD, playedCatalog } from './playedCatalog.ts'
import { standInServer } from './standInServer.ts'
import { writeAiFolder } from './writeAiFolder.ts'

interface World extends Offer {
  /** What is on the computer already; the others have to be downloaded. */
  readonly installed?: { readonly models?: readonly string[]; readonly runtimes?: readonly Backend[] }
  /** The AI folder of an earlier run, as it was left. */
  readonly dir?: string
  readonly deps?: Partial<AiServiceDeps>
  readonly settings?: Readonly<Record<string, Json>>
}

/** The AI service on a Windows computer with 16 GiB, whose downloads and servers are played on this one. */
export async function openAiWorld(world: World) {
  const dir = world.dir ?? temporaryFolder()
  const host = await startFileHost()
  const settings = new Map<string, Json>(Object.entries(world.settings ?? {}))
  const catalog = playedCatalog(host, world)
  const servers: ReturnType<typeof layOut> = world.dir ? new Map() : layOut(dir, catalog, world)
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

/** What earlier runs have left, with a server for each build. */
function layOut(dir: string, { models }: Catalog, { installed = {}, models: scripts }: World) {
  const servers = new Map(
    (installed.runtimes ?? []).map(backend => {
      return [backend, standInServer(join(dir, `runtimes/llama.cpp/${PLAYED_BUILD}-${backend}`))]
    }),
  )
  writeAiFolder(dir, {
    build: PLAYED_BUILD,
    runtimes: [...servers].map(([backend, { serverPath }]) => ({ backend, serverPath })),
    models: (installed.models ?? []).flatMap(modelId => {
      const variant = models.find(({ id }) => id === modelId)?.variants[0]
      const content = contentOf(modelId, scripts[modelId] ?? {})
      return variant ? [{ modelId, variantId: variant.id, sha256: variant.sha256, content }] : []
    }),
  })
  return servers
}
