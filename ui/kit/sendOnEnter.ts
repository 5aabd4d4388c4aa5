import type { KeyboardEvent } from 'react'

/** For a text area's `onKeyDown`: Enter sends what it holds, and Shift+Enter starts a new line. */
export function sendOnEnter(send: () => void): (event: KeyboardEvent) => void {
  return event => {
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    // Held down, the key was meant for what had the focus before.
    if (!event.repeat) send()
  }
}
