import type { PageTurn } from './PageTurn.ts'
import { isAction, isTab, type SnapshotElement } from './SnapshotElement.ts'
import { enclosingAction } from './surroundings.ts'

/**
 * Whether what the last press hid still counts: "OK" closes its own dialog, a tab or a fold shows another part of a form, and so
 * does whatever stands in a box that had opened and stays.
 */
export function takesAlong({ now: { elements }, last, isLeftBehind, goesOn }: PageTurn): boolean {
  const { element: pressed, opening } = last ?? {}
  if (!pressed || goesOn || isLeftBehind) return goesOn
  // The head of a fold may stand in what is pressed with it.
  const head = isAction(pressed) ? pressed : (enclosingAction(pressed) ?? pressed)
  const isFold = (each: SnapshotElement | undefined) => each?.flags.includes('expanded') === true
  const stays = opening?.isWholePage === false && elements.has(opening.part.ref)
  return !elements.has(pressed.ref) || isTab(head) || [head, elements.get(head.ref)].some(isFold) || stays
}
