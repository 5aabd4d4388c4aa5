import { useSyncExternalStore } from 'react'
import type { EarlierFileView } from '../../../src/shared/bridge/index.ts'

/** What is kept for the steps that show, by their ids: one press may put back what several have deleted. */
const kept = new Map<string, EarlierFileView>()
const listeners = new Set<() => void>()

export function setKept(id: string, file: EarlierFileView): void {
  kept.set(id, file)
  for (const listener of listeners) listener()
}

export function useKept(id: string): EarlierFileView | undefined {
  return useSyncExternalStore(subscribe, () => kept.get(id))
}

/** How many of these steps have something that can be put back. */
export function useDue(ids: readonly string[]): number {
  return useSyncExternalStore(subscribe, () => dueOf(ids).length)
}

export function dueOf(ids: readonly string[]): readonly string[] {
  return ids.filter(id => kept.get(id)?.isBack === false)
}

function subscribe(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}
