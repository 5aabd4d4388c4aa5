import { useState } from 'react'
import type { ModelView } from '../../src/shared/bridge/index.ts'

/**
 * The catalogue's models, of which each is the same object until something about it changes. A new status brings
 * new objects five times a second; so only the cards that changed are drawn again.
 */
export function useSteadyModels(models: readonly ModelView[]): readonly ModelView[] {
  const [keep] = useState(keeper)
  return keep(models)
}

function keeper(): (models: readonly ModelView[]) => readonly ModelView[] {
  let known = new Map<string, { readonly text: string; readonly model: ModelView }>()
  let kept: readonly ModelView[] = []
  return models => {
    const next = models.map(model => {
      const text = JSON.stringify(model)
      const before = known.get(model.id)
      return before?.text === text ? before : { text, model }
    })
    known = new Map(next.map(entry => [entry.model.id, entry]))
    const changed = next.length !== kept.length || next.some(({ model }, index) => model !== kept[index])
    if (changed) kept = next.map(({ model }) => model)
    return kept
  }
}
