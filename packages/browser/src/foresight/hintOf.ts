import { labelOf } from '../consequence/fields.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { type Details, detail } from './detail.ts'

/** What a button says while the mouse rests on it. Some tell the keys that press it, too. */
export function hintOf(pressed: SnapshotElement, hints: PageReading['hints']): Details {
  const hint = (hints.get(pressed.ref) ?? '')
    .replace(/\[[^[\]]*\]/g, '')
    .replace(KEYS, '')
    .trim()
  return labelOf(pressed).includes(hint) ? [] : detail('Hint', hint)
}

/** "(Ctrl+S)", and what else is said of them: "Ctrl+click on a value to modify it." */
const KEYS = /\(?(?:\b(?:ctrl|control|strg|alt|option|shift|cmd|command|meta)\s*\+|[⌘⌥⇧⌃])[^.()]*[.)]?/gi
