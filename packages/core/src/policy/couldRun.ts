import type { Lasting } from '../types/action.ts'
import { isPathWithin } from './targets.ts'

/** Whether what one action writes could be run by the other. Wherever a program is written, something may start it. */
export function couldRun(runs: Lasting, writes: Lasting): boolean {
  if (runs.program !== 'runs' || writes.program === 'runs') return false
  if (writes.program === 'writes') return true
  const { texts = [] } = runs
  return writes.texts?.some(place => texts.some(folder => isPathWithin(place, folder))) ?? false
}
