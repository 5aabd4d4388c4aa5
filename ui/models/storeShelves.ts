import type { Fit, ModelView, VariantView } from '../../src/shared/bridge/index.ts'
import type { IconName } from '../kit/index.ts'
import { preferredVariant } from './variants.ts'

export type ShelfId = 'all' | 'foryou' | 'code' | 'reasoning' | 'small' | 'uncensored' | 'installed'
export type StoreOrder = 'best' | 'small' | 'large'

interface Shelf {
  readonly id: ShelfId
  readonly label: string
  readonly icon: IconName
  holds(model: ModelView, preferred: VariantView | undefined): boolean
}

const SMALL_PARAMETERS = 4_500_000_000

export const STORE_SHELVES: readonly Shelf[] = [
  { id: 'all', label: 'All', icon: 'grid', holds: () => true },
  {
    id: 'foryou',
    label: 'Fits this computer',
    icon: 'check',
    holds: (_, preferred) => preferred !== undefined && canBeHad(preferred) && preferred.fit !== 'no',
  },
  { id: 'code', label: 'Coding', icon: 'braces', holds: ({ coding }) => coding },
  {
    id: 'reasoning',
    label: 'Reasoning',
    icon: 'spark',
    holds: ({ capabilities, coding }) => capabilities.includes('reasoning') && !coding,
  },
  {
    id: 'small',
    label: 'Small & fast',
    icon: 'bolt',
    // A model of unknown size isn't called small.
    holds: ({ parameters }) => parameters > 0 && parameters <= SMALL_PARAMETERS,
  },
  { id: 'uncensored', label: 'Uncensored', icon: 'flame', holds: ({ uncensored }) => uncensored },
  {
    id: 'installed',
    label: 'Yours',
    icon: 'download',
    holds: ({ variants }) => variants.some(({ installed }) => installed),
  },
]

const FIT_RANK: Readonly<Record<Fit, number>> = { gpu: 0, split: 1, cpu: 2, no: 3 }

/** The models of one shelf that match a search, in the chosen order; equals keep the catalogue's. */
export function modelsOnShelf(
  models: readonly ModelView[],
  { shelf, query, order }: { readonly shelf: ShelfId; readonly query: string; readonly order: StoreOrder },
): readonly ModelView[] {
  const { holds } = STORE_SHELVES.find(({ id }) => id === shelf) ?? { holds: () => true }
  return models
    .filter(model => matches(model, query))
    .map(model => ({ model, preferred: preferredVariant(model) }))
    .filter(({ model, preferred }) => holds(model, preferred))
    .sort(COMPARE[order])
    .map(({ model }) => model)
}

interface Placed {
  readonly model: ModelView
  readonly preferred: VariantView | undefined
}

const size = ({ preferred }: Placed) => preferred?.sizeBytes ?? 0
const canBeHad = ({ available, installed }: VariantView) => available || installed
const isMissing = ({ preferred }: Placed) => preferred !== undefined && !canBeHad(preferred)
const fitRank = ({ preferred }: Placed) => FIT_RANK[preferred?.fit ?? 'no']
const isOwned = ({ model }: Placed) => model.variants.some(({ installed }) => installed)

const COMPARE: Readonly<Record<StoreOrder, (a: Placed, b: Placed) => number>> = {
  small: (a, b) => size(a) - size(b),
  large: (a, b) => size(b) - size(a),
  best: (a, b) =>
    Number(isMissing(a)) - Number(isMissing(b)) ||
    Number(b.model.builtIn) - Number(a.model.builtIn) ||
    fitRank(a) - fitRank(b) ||
    Number(isOwned(b)) - Number(isOwned(a)) ||
    b.model.parameters - a.model.parameters,
}

function matches({ name, family, publisher, capabilities }: ModelView, query: string): boolean {
  const text = [name, family, publisher, ...capabilities].join(' ')
  return text.toLowerCase().includes(query.toLowerCase())
}
