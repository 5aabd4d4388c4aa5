import type { Foresight } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { type GuardResult, safeResolve } from './guardPath.ts'
import { isUnc } from './windowsPaths.ts'

export type ForeseenPlace =
  | { readonly canLook: true; readonly path: string; readonly isAllowed: boolean }
  /** What to answer without having looked. */
  | { readonly canLook: false; readonly foresight: Foresight }

/**
 * Where a tool may look before the user has decided, by what the guard says of the path. Of a place that isn't allowed
 * yet it may tell the user only: what lies there is none of the model's business.
 */
export function foreseenPlace(raw: string, guarded: GuardResult): ForeseenPlace {
  if (guarded.ok) return { canLook: true, path: guarded.abs, isAllowed: true }
  if (!guarded.askable)
    return { canLook: false, foresight: { possible: false, result: refusal(guarded.error) } }
  const path = safeResolve(raw)
  // Windows signs the user in wherever it only looks at a network path.
  if (isUnc(path)) return { canLook: false, foresight: { possible: true } }
  return { canLook: true, path, isAllowed: false }
}
