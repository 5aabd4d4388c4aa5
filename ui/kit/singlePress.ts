import type { MouseEvent } from 'react'

/**
 * For what holds buttons that would start the same thing again, or of which the next moves to where the pressed one was:
 * a double click presses once.
 */
export const singlePress = {
  onClickCapture(event: MouseEvent): void {
    if (event.detail <= 1) return
    event.preventDefault()
    event.stopPropagation()
  },
} as const
