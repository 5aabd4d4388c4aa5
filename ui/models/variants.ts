import type { AiStatus, ModelView, VariantView } from '../../src/shared/bridge/index.ts'

export interface FoundVariant {
  readonly model: ModelView
  readonly variant: VariantView
}

export function findVariant(
  { models }: Pick<AiStatus, 'models'>,
  modelId: string | null,
  variantId: string | null,
): FoundVariant | null {
  const model = models.find(({ id }) => id === modelId)
  const variant = model?.variants.find(({ id }) => id === variantId)
  return model && variant ? { model, variant } : null
}

/** The variant that stands for its model: what runs, what is installed, then what runs best here. */
export function preferredVariant({ variants }: Pick<ModelView, 'variants'>): VariantView | undefined {
  return (
    variants.find(isRunning) ??
    variants.find(({ installed }) => installed) ??
    variants.find(({ fit }) => fit === 'gpu') ??
    variants.find(({ fit }) => fit !== 'no') ??
    variants[0]
  )
}

/** As the main model, or beside it. */
export const isRunning = ({ loaded, companion }: VariantView): boolean => loaded || companion

/** How the status names a variant, in one word. */
export const variantKey = (modelId: string, variantId: string): string => `${modelId}:${variantId}`
