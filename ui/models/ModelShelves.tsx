import './store.css'
import { useMemo, useState } from 'react'
import type { AiStatus, BenchmarkResult, ModelView } from '../../src/shared/bridge/index.ts'
import { Icon, Select, TabList, tabId } from '../kit/index.ts'
import { taskOf } from './ModelAction.tsx'
import { ModelCard } from './ModelCard.tsx'
import type { ModelControls } from './ModelControls.ts'
import { modelsOnShelf, type ShelfId, STORE_SHELVES, type StoreOrder } from './storeShelves.ts'
import { preferredVariant } from './variants.ts'

interface ModelShelvesProps {
  readonly models: readonly ModelView[]
  readonly tasks: AiStatus['tasks']
  readonly benchmarks: readonly BenchmarkResult[]
  readonly controls: ModelControls
}

const ORDERS: readonly { readonly value: StoreOrder; readonly label: string }[] = [
  { value: 'best', label: 'Best for you' },
  { value: 'small', label: 'Smallest first' },
  { value: 'large', label: 'Largest first' },
]
const GRID = 'store-grid'

/** Every model of the catalogue, by shelves. */
export function ModelShelves({ models, tasks, benchmarks, controls }: ModelShelvesProps) {
  const [shelf, setShelf] = useState<ShelfId>('all')
  const [query, setQuery] = useState('')
  const [order, setOrder] = useState<StoreOrder>('best')
  const shown = useMemo(() => modelsOnShelf(models, { shelf, query, order }), [models, shelf, query, order])
  return (
    <section aria-label="Model store" data-anchor="catalog">
      <div className="store-head">
        <div>
          <h2 className="section-heading">Model store</h2>
          <p className="hint">
            Open models from their publishers, checked file by file before they run. {models.length} models.
          </p>
        </div>
        <div className="search-field">
          <Icon name="search" size={15} />
          <input
            type="search"
            className="text-field"
            placeholder="Search models"
            aria-label="Search models"
            value={query}
            onChange={event => setQuery(event.target.value)}
          />
        </div>
        <Select label="Sort" value={order} options={ORDERS} onChange={setOrder} />
      </div>
      <div className="shelves">
        <TabList
          label="Shelves"
          tabs={STORE_SHELVES.map(({ id, label, icon }) => ({
            id,
            label: (
              <>
                <Icon name={icon} size={15} />
                {label}
                {id === 'all' && models.length > 0 && <span className="badge">{models.length}</span>}
              </>
            ),
          }))}
          selected={shelf}
          onSelect={setShelf}
          panelId={GRID}
        />
      </div>
      <div id={GRID} role="tabpanel" aria-labelledby={tabId(GRID, shelf)}>
        {shelf === 'uncensored' && (
          <p className="warning">
            Refusals removed: they answer what other models decline. They can be wrong or harmful; you are
            responsible for how you use them.
          </p>
        )}
        {shown.length === 0 && <p className="hint nothing">Nothing matches. Try another shelf or search.</p>}
        <div className="store-grid">
          {shown.map(model => (
            <ModelCard
              key={model.id}
              model={model}
              task={taskOf(tasks, model.id, preferredVariant(model)?.id ?? '')}
              speed={benchmarks.find(({ modelId }) => modelId === model.id)?.genTps}
              controls={controls}
            />
          ))}
        </div>
      </div>
    </section>
  )
}
