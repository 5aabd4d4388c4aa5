import { useSyncExternalStore } from 'react'
import { AppStore } from './appStore.ts'
import { findBridge } from './bridge.ts'
import type { AppSnapshot } from './snapshot.ts'

/** The page's one store. */
export const appStore = new AppStore({
  findBridge,
  // The self-check waits for this mark.
  onReady: () => {
    document.documentElement.dataset.appReady = '1'
  },
})

/** The current snapshot; the caller renders again after every change. */
export function useAppStore(): AppSnapshot {
  return useSyncExternalStore(appStore.subscribe, appStore.getSnapshot)
}

/** One value of the snapshot, for what is drawn many times: the caller renders again only when that value changes. */
export function useAppValue<Key extends keyof AppSnapshot>(key: Key): AppSnapshot[Key] {
  return useSyncExternalStore(appStore.subscribe, () => appStore.getSnapshot()[key])
}
