import type { KeyboardEvent } from 'react'
import { shortcutKey } from '../../app/keys.ts'

/** Does what a shell does on these keys in its line. Gives false for all others. */
export function editLine(event: KeyboardEvent<HTMLInputElement>): boolean {
  if (!event.ctrlKey || event.altKey || event.shiftKey || event.metaKey) return false
  const { currentTarget: field } = event
  const cursor = field.selectionEnd ?? field.value.length
  switch (shortcutKey(event)) {
    case 'a':
      field.setSelectionRange(0, 0)
      return true
    case 'e':
      field.setSelectionRange(field.value.length, field.value.length)
      return true
    case 'u':
      remove(field, 0, cursor)
      return true
    case 'w':
      remove(field, field.value.slice(0, cursor).search(/\S*\s*$/), cursor)
      return true
    default:
      return false
  }
}

/** As if it was typed, so that it can be undone. */
function remove(field: HTMLInputElement, from: number, to: number): void {
  if (from === to) return
  field.setSelectionRange(from, to)
  document.execCommand('delete')
}
