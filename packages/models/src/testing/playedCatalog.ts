import { createHash } from 'node:crypto'
import type { FileHost } from '@velmora/download/testing'
import type { Backend, Catalog, CatalogModel, CatalogVariant, RuntimeBuild } from '../types/index.ts'
import { sampleCatalog, sampleCatalogModel } from './catalog.ts'
import { serverArchive } from './runtimeArchive.ts'
import type { ServerBuild, ServerScript } from './standInServer.ts'

export const PLAYED_BUILD = 'b11960'

export interface Offer {
  /** Models by their id, with how the played server behaves with them. */
  readonly models: Readonly<Record<string, ServerScript>>
  /** More about a model of the catalogue. */
  readonly about?: (id: string) => Partial<Omit<CatalogModel, 'variants'>>
  /** What the catalogue says of every file, right or wrong. */
  readonly variant?: Partial<CatalogVariant>
  /** Builds that can be downloaded. */
  readonly builds?: readonly (readonly [Backend, ServerBuild])[]
}

/** A catalogue for Windows computers whose files, a few hundred bytes each, come from this host. */
export function playedCatalog(
  host: FileHost,
  { models, about, variant: fields, builds = [] }: Offer,
): Catalog {
  return sampleCatalog(
    Object.entries(models).map(([id, script]) => {
      const content = contentOf(id, script)
      const variant = {
        url: host.add(`/${id}`, content),
        sizeBytes: content.length,
        sha256: digestOf(content),
        ...fields,
      }
      return sampleCatalogModel({ id, ...about?.(id), variants: [variant] })
    }),
    {
      build: PLAYED_BUILD,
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

/** What a model's file holds. It names its model, so that no two have the same digest. */
export function contentOf(id: string, script: ServerScript): Buffer {
  return Buffer.from(`GGUF${JSON.stringify({ id, ...script })}`)
}

function digestOf(content: Uint8Array): string {
  return createHash('sha256').update(content).digest('hex')
}
