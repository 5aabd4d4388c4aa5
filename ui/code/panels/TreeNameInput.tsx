import { useRef } from 'react'
import { flushSync } from 'react-dom'
import { holdFocus, takeFocus } from '../../kit/index.ts'

interface Props {
  readonly depth: number
  readonly initial?: string
  readonly placeholder?: string
  readonly label: string
  /** Called once, with nothing when the user changed their mind. */
  readonly onDone: (name: string | null) => void
}

/** The name of a new or renamed item, written where the item will stand. */
export function TreeNameInput({ depth, initial = '', placeholder, label, onDone }: Props) {
  const finished = useRef(false)
  const finish = (name: string | null) => {
    if (finished.current) return
    finished.current = true
    onDone(name?.trim() || null)
  }
  return (
    <input
      ref={takeFocus}
      className="text-field tree-name"
      style={{ marginInlineStart: 4 + 14 * depth }}
      defaultValue={initial}
      placeholder={placeholder}
      aria-label={label}
      spellCheck={false}
      onFocus={event => event.target.select()}
      onBlur={event => finish(event.target.value)}
      onKeyDown={event => {
        if (event.key !== 'Enter' && event.key !== 'Escape') return
        event.preventDefault()
        const name = event.key === 'Enter' ? event.currentTarget.value : null
        const giveFocusBack = holdFocus()
        flushSync(() => finish(name))
        giveFocusBack()
      }}
    />
  )
}
