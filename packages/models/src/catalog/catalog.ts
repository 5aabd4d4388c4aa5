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

/** Stands in the catalogue until the refresh script has read the real value; no file can be checked against it. */
export function isPlaceholder(digest: string): boolean {
  return digest.startsWith('0'.repeat(40))
}
