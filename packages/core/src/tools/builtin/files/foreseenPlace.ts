import { shareBehind } from '@velmora/ground'
import type { Foresight } from '../../contract.ts'
import { refusal } from '../../refusal.ts'
import { asOnDisk } from './asOnDisk.ts'
import { type GuardResult, realPlace, safeResolve } from './guardPath.ts'

export type ForeseenPlace =
  | {
      readonly canLook: true
      readonly path: string
      /** Where links lead from there. */
      readonly real: string
      readonly isAllowed: boolean
    }
  /** What to answer without having looked. */
  | { readonly canLook: false; readonly foresight: Foresight }

/**
 * Where a tool may look before the user has decided, by what the guard says of the path. Of a place that isn't allowed
 * yet it may tell the user only: what lies there, if anything does, is none of the model's business.
 */
export async function foreseenPlace(
  raw: string,
  guarded: GuardResult,
  { ofLinks = false } = {},
): Promise<ForeseenPlace> {
  if (guarded.ok) return { canLook: true, path: guarded.abs, real: guarded.real, isAllowed: true }
  if (!guarded.askable) return { canLook: false, foresight: { possible: false, result: refusal(guarded) } }
  const named = safeResolve(raw)
  if ((await shareBehind(named)) !== undefined) return { canLook: false, foresight: { possible: true } }
  const path = await asOnDisk(named)
  return { canLook: true, path, real: (await realPlace(path, ofLinks)) ?? path, isAllowed: false }
}
