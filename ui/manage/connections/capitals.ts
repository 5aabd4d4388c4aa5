import type { ChangeEvent } from 'react'

/** Written into the field at once: a value that differs from what was typed would move the caret to the end. */
export function capitals({ target }: ChangeEvent<HTMLInputElement>): string {
  const { selectionStart, selectionEnd, value } = target
  target.value = value.toUpperCase()
  target.setSelectionRange(selectionStart, selectionEnd)
  return target.value
}
