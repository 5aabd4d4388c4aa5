import '../../styles/palette.css'
import type { KeyboardEvent } from 'react'

interface PaletteFieldProps {
  readonly label: string
  readonly placeholder: string
  /** The id of the list below, of which the field chooses. */
  readonly listId: string
  /** The id of the chosen entry; none while the list is empty. */
  readonly activeId: string | undefined
  readonly value: string
  readonly onChange: (text: string) => void
  readonly onKeyDown: (event: KeyboardEvent) => void
}

/** The field of a palette. It keeps the focus while its keys move through the list. */
export function PaletteField({ label, listId, activeId, onChange, ...input }: PaletteFieldProps) {
  return (
    <input
      // biome-ignore lint/a11y/noAutofocus: a palette opens to be typed into
      autoFocus
      className="palette-field"
      aria-label={label}
      role="combobox"
      aria-expanded={activeId !== undefined}
      aria-controls={listId}
      aria-activedescendant={activeId}
      autoComplete="off"
      spellCheck={false}
      onChange={event => onChange(event.target.value)}
      {...input}
    />
  )
}
