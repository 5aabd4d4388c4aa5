import { useSyncExternalStore } from 'react'
import type { PerfView } from '../../src/shared/bridge/index.ts'

const POLL_MS = 2000

/** One snapshot, one timer and one request at a time serve every component that shows load figures. */
let perf: PerfView | null = null
const users = new Set<() => void>()
let timer: ReturnType<typeof setInterval> | null = null
let polling = false

/** The computer's load, read every two seconds while some component uses it and the page is visible. */
export function usePerf(): PerfView | null {
  return usePerfFor(whole)
}

/** For a component that shows little of it: it is drawn anew only when `read` gives something else. */
export function usePerfFor<T>(read: (perf: PerfView | null) => T): T {
  return useSyncExternalStore(use, () => read(perf))
}

export function setPerf(view: PerfView): void {
  perf = view
  for (const user of users) user()
}

export async function pollPerf(): Promise<void> {
  if (polling || document.hidden || !('getPerf' in velmora)) return
  polling = true
  try {
    setPerf(await velmora.getPerf())
  } catch {
    // The last figures stay.
  } finally {
    polling = false
  }
}

const whole = (view: PerfView | null) => view

function use(update: () => void): () => void {
  users.add(update)
  if (timer === null) {
    pollPerf()
    timer = setInterval(pollPerf, POLL_MS)
  }
  return () => {
    users.delete(update)
    if (users.size > 0 || timer === null) return
    clearInterval(timer)
    timer = null
  }
}
