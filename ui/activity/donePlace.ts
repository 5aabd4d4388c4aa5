import type { TaskView } from '../../src/shared/bridge/index.ts'
import type { DoneFilter } from './DonePanel.tsx'

/** Where the user was among the finished tasks when they opened one: who looks for an older one looks at several. */
interface DonePlace {
  readonly filter: DoneFilter
  /** What had been read by then. */
  readonly read: { readonly tasks: readonly TaskView[]; readonly isAll: boolean } | null
  readonly scrolled: number
}

let left: DonePlace | null = null

export function leaveDone(place: DonePlace): void {
  left = place
}

export function placeInDone(): DonePlace | null {
  return left
}

/** They are back there, or have gone elsewhere. */
export function forgetDone(): void {
  left = null
}
