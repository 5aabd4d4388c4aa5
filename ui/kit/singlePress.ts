import type { KeyboardEvent, MouseEvent } from 'react'

/**
 * Handlers for what holds several buttons of which the next moves to where the pressed one was: a double click, or
 * a key that is held down, presses once.
 */
export const singlePress = {
  onClickCapture(event: MouseEvent): void {
    if (event.detail <= 1) return
    event.preventDefault()
    event.stopPropagation()
  },
  onKeyDownCapture(event: KeyboardEvent): void {
    if (event.repeat && event.target instanceof HTMLButtonElement) event.preventDefault()
  },
} as const
