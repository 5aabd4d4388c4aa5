import type { Catalog, CatalogModel, CatalogVariant, RuntimeRelease } from '../types/index.ts'

type ModelFields = Omit<Partial<CatalogModel>, 'variants'> & {
  readonly variants?: readonly [Partial<CatalogVariant>, ...Partial<CatalogVariant>[]]
}

/** A model that fits any computer; what isn't given is made up. */
export function sampleCatalogModel({ variants = [{}], ...fields }: ModelFields = {}) {
  const id = fields.id ?? 'tiny'
  const [first, ...others] = variants
  return {
    id,
    name: `Model ${id}`,
    family: 'Sample',
    publisher: 'Velmora',
    upstream: { repo: `velmora/${id}`, revision: '1', baseModel: id, url: `https://example.org/${id}` },
    license: {
      id: 'Apache-2.0',
      name: 'Apache License 2.0',
      summary: 'Free to use.',
      restrictions: [],
      requiresAcceptance: false,
      redistribution: '',
      url: 'https://example.org/license',
    },
    parameters: 1_000_000,
    moe: null,
    layers: 2,
    nativeContext: 32_768,
    defaultContext: 8192,
    capabilities: ['chat'],
    tradeoffs: '',
    notes: [],
    kvBytesPerToken: 16,
    ...fields,
    variants: [sampleVariant(first), ...others.map(sampleVariant)] as const,
  } satisfies CatalogModel
}

function sampleVariant(fields: Partial<CatalogVariant>): CatalogVariant {
  const id = fields.id ?? 'q8_0'
  return {
    id,
    quant: id.toUpperCase(),
    file: 'model.gguf',
    url: 'https://example.org/model.gguf',
    sizeBytes: 1_000,
    sha256: 'ab'.repeat(32),
    qualityNote: '',
    ...fields,
  }
}

export function sampleCatalog(
  models: readonly CatalogModel[],
  runtime: Partial<RuntimeRelease> = {},
): Catalog {
  return {
    catalogVersion: '2026-01-01.00000000',
    generatedAt: '2026-01-01T00:00:00.000Z',
    models,
    runtime: {
      name: 'llama.cpp',
      build: 'b11960',
      version: '0.8.0',
      releaseUrl: 'https://example.org/release',
      builds: [],
      ...runtime,
    },
  }
}
