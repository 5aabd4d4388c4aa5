import models from '../../catalog/models.json'
import runtimes from '../../catalog/runtimes.json'
import type { Catalog, CatalogModel, CatalogVariant } from '../types/index.ts'

/** What this release of Velmora offers. */
export const catalog: Catalog = { ...models, runtime: runtimes.runtime }

export function findModel(id: string, { models }: Catalog = catalog): CatalogModel | undefined {
  return models.find(model => model.id === id)
}

export interface CatalogEntry {
  readonly model: CatalogModel
  readonly variant: CatalogVariant
}

export function findVariant(modelId: string, variantId: string, from: Catalog): CatalogEntry | undefined {
  const model = findModel(modelId, from)
  const variant = model?.variants.find(({ id }) => id === variantId)
  return model && variant && { model, variant }
}

/** Velmora's own model, which comes in one variant. */
export function findBuiltIn({ models }: Catalog): CatalogEntry | undefined {
  const model = models.find(({ builtIn }) => builtIn)
  const variant = model?.variants[0]
  return model && variant && { model, variant }
}

/** Not while zeros stand for its digest: nobody has published the file yet, and nothing could be checked against them. */
export function isPublished({ sha256 }: { readonly sha256: string }): boolean {
  return !sha256.startsWith('0'.repeat(40))
}
