import { useEffect } from 'react'
import { findBridge } from '../store/bridge.ts'

let scheduled = false

/** Tells the main process, once a page load, that the interface has drawn; a build that never says so is given up. */
export function UiReadySignal() {
  useEffect(() => {
    if (scheduled) return
    scheduled = true
    const signal = () =>
      findBridge()
        ?.uiReady?.()
        .catch(() => {})
    if (document.hidden) setTimeout(signal)
    else afterTwoFrames(signal)
  }, [])
  return null
}

/** A page that gets hidden draws no frames, which says nothing against it: a second is enough. */
function afterTwoFrames(then: () => void): void {
  let called = false
  const once = () => {
    if (called) return
    called = true
    then()
  }
  requestAnimationFrame(() => requestAnimationFrame(once))
  setTimeout(once, 1000)
}
