import { isPublished } from '../catalog/catalog.ts'
import type {
  CatalogModel,
  CatalogVariant,
  LicenseView,
  ModelLicense,
  ModelView,
  VariantFit,
  VariantView,
} from '../types/index.ts'

/** What only this computer knows of a variant. */
export type VariantState = Pick<VariantView, 'installed' | 'loaded' | 'companion' | 'partialBytes'>

interface Here {
  readonly assessments: readonly VariantFit[]
  readonly state: (model: CatalogModel, variant: CatalogVariant) => VariantState
}

export function modelView(model: CatalogModel, { assessments, state }: Here): ModelView {
  const { repo, revision, baseModel } = model.upstream
  return {
    id: model.id,
    name: model.name,
    family: model.family,
    publisher: model.publisher,
    parameters: model.parameters,
    capabilities: model.capabilities,
    tradeoffs: model.tradeoffs,
    notes: model.notes,
    nativeContext: model.nativeContext,
    defaultContext: model.defaultContext,
    coding: model.coding === true,
    uncensored: model.uncensored === true,
    builtIn: model.builtIn === true,
    madeFrom: null,
    upstream: { repo, revision, baseModel },
    license: licenseView(model.license),
    variants: model.variants.map(variant => {
      const { id, quant, file, sizeBytes, sha256, qualityNote } = variant
      const fit = assessments.find(entry => entry.modelId === model.id && entry.variantId === id)
      return {
        id,
        quant,
        file,
        sizeBytes,
        sha256,
        qualityNote,
        available: isPublished(variant),
        fit: fit?.fit ?? 'no',
        memoryBytes: fit?.memoryBytes ?? 0,
        speed: fit?.speed ?? null,
        reasons: fit?.reasons ?? [],
        ...state(model, variant),
      }
    }),
  }
}

export function licenseView(license: ModelLicense): LicenseView {
  const { id, name, summary, restrictions, requiresAcceptance, redistribution } = license
  return { id, name, summary, restrictions, requiresAcceptance, redistribution }
}
