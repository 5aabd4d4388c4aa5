import { useEffect, useState } from 'react'
import type { UiStatus } from '../../src/shared/bridge/index.ts'

/** Whether a newer build of this interface waits for a reload. */
export function useUiStatus(): {
  readonly ready: boolean
  /** Undefined until it is known, null when nobody can tell. */
  readonly status: UiStatus | null | undefined
} {
  const [status, setStatus] = useState<UiStatus | null>()
  useEffect(() => {
    if (!globalThis.velmora || !('getUiStatus' in velmora)) return
    let gone = false
    const take = (next: UiStatus | null) => {
      if (!gone) setStatus(next)
    }
    velmora.getUiStatus().then(take, () => take(null))
    const off = velmora.onEvent(event => {
      if (event.type === 'ui.status') take(event.status)
    })
    return () => {
      gone = true
      off()
    }
  }, [])
  return { ready: typeof status?.pending === 'number', status }
}
