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
  let kept: readonly ModelView[] = []
  return models => {
    const next = models.map((model, index) => {
      const before = kept[index]
      return before && isSame(before, model) ? before : model
    })
    if (next.length !== kept.length || next.some((model, index) => model !== kept[index])) kept = next
    return kept
  }
}

/** Whether two records as JSON knows them say the same. It builds no texts, which would cost more than drawing. */
function isSame(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false
  const keys = Object.keys(a)
  return (
    keys.length === Object.keys(b).length &&
    keys.every(key => isSame(Reflect.get(a, key), Reflect.get(b, key)))
  )
}
