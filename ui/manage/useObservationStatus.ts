import { useEffect, useState } from 'react'
import type { ObservationStatus } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'

const POLL_MS = 15_000

/** Whether Velmora notes which programs are used; null until the first answer. */
export function useObservationStatus(): ObservationStatus | null {
  const [status, setStatus] = useState<ObservationStatus | null>(null)
  useEffect(() => {
    let gone = false
    const read = () => {
      velmora.getObservationStatus().then(
        next => {
          if (!gone) setStatus(next)
        },
        () => {},
      )
    }
    read()
    const timer = setInterval(read, POLL_MS)
    const off = appStore.onAppEvent(event => {
      if (event.type === 'observation.changed') read()
    })
    return () => {
      gone = true
      clearInterval(timer)
      off()
    }
  }, [])
  return status
}

/** Switched on, and the consent is for the wording in force. */
export function isObserving(status: ObservationStatus | null): boolean {
  return status?.enabled === true && status.consentCurrent
}
