import { Fragment, type KeyboardEvent, type MouseEvent, useEffect, useState } from 'react'
import { ModalDialog } from '../../kit/index.ts'
import { useObservationStatus } from '../../manage/observation/useObservationStatus.ts'
import { useAppStore } from '../../store/useAppStore.ts'
import { thrownMessage } from '../../text/index.ts'
import {
  conversationEntries,
  isNamed,
  type PaletteActions,
  type PaletteEntry,
  paletteEntries,
  searchPalette,
} from './entries.ts'
import { PaletteField } from './PaletteField.tsx'
import { useConversations } from './useConversations.ts'

const LIST_ID = 'palette-list'
const entryId = (entry: PaletteEntry) => `palette-${entry.id}`

interface CommandPaletteProps extends PaletteActions {
  readonly onClose: () => void
}

/** Everything that can be done or opened, in one searchable list. */
export function CommandPalette({ onClose, ...actions }: CommandPaletteProps) {
  const snapshot = useAppStore()
  const observation = useObservationStatus()
  const [text, setText] = useState('')
  const [index, setIndex] = useState(0)
  const [message, setMessage] = useState<string | null>(null)

  const query = text.trim()
  const found = conversationEntries(useConversations(query !== ''), query, actions.go)
  const commands = searchPalette(paletteEntries(snapshot, observation, actions), query)
  // A command that only has the letters somewhere is hardly what was meant.
  const entries = found.length > 0 ? [...commands.filter(isNamed(query)), ...found] : commands
  const last = entries.length - 1
  const selectedIndex = Math.min(index, last)
  const selected = entries[selectedIndex]
  const selectedId = selected && entryId(selected)
  useEffect(() => {
    if (selectedId) document.getElementById(selectedId)?.scrollIntoView({ block: 'nearest' })
  }, [selectedId])

  const select = (next: number) => {
    setIndex(Math.max(0, next))
    setMessage(null)
  }
  const run = async (entry: PaletteEntry | undefined) => {
    if (!entry) return
    if (entry.unavailable) return setMessage(entry.unavailable)
    try {
      await entry.run()
      onClose()
    } catch (thrown) {
      setMessage(thrownMessage(thrown))
    }
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    const effect = keyEffect(event)
    if (!effect) return
    event.preventDefault()
    if (effect === 'run') run(selected)
    else if (effect === 'next') select(selectedIndex >= last ? 0 : selectedIndex + 1)
    else if (effect === 'previous') select(selectedIndex <= 0 ? last : selectedIndex - 1)
    else select(effect === 'last' ? last : 0)
  }
  return (
    <ModalDialog label="Command palette" className="palette" onClose={onClose}>
      <PaletteField
        label="Command"
        placeholder="Type a command, a setting or what you once asked for…"
        listId={LIST_ID}
        activeId={selectedId}
        value={text}
        onChange={typed => {
          setText(typed)
          select(0)
        }}
        onKeyDown={onKeyDown}
      />
      {entries.length === 0 ? (
        <p className="palette-nothing" {...keepFocus}>
          No command, setting or conversation matches “{query}”.
        </p>
      ) : (
        <div id={LIST_ID} className="palette-list" role="listbox" aria-label="Commands" {...keepFocus}>
          {entries.map((entry, at) => (
            <Fragment key={entry.id}>
              {entry.group !== entries[at - 1]?.group && (
                <div className="group-label" aria-hidden>
                  {entry.group}
                </div>
              )}
              <PaletteRow
                entry={entry}
                selected={entry === selected}
                onPoint={() => at !== selectedIndex && select(at)}
                onRun={() => run(entry)}
              />
            </Fragment>
          ))}
        </div>
      )}
      <div className="palette-foot" role="status" {...keepFocus}>
        {message ?? (
          <>
            <kbd>↑</kbd> <kbd>↓</kbd> choose · <kbd>Enter</kbd> run · <kbd>Esc</kbd> close
          </>
        )}
      </div>
    </ModalDialog>
  )
}

/** For what is pressed beside the field, which goes on hearing the keys. */
const keepFocus = { onMouseDown: (event: MouseEvent) => event.preventDefault() }

interface PaletteRowProps {
  readonly entry: PaletteEntry
  readonly selected: boolean
  readonly onPoint: () => void
  readonly onRun: () => void
}

function PaletteRow({ entry, selected, onPoint, onRun }: PaletteRowProps) {
  return (
    // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the field keeps the focus and works the list
    <div
      id={entryId(entry)}
      className="row"
      role="option"
      aria-selected={selected}
      // A list that scrolls under a resting pointer must not take the selection from the keys.
      onPointerMove={onPoint}
      onClick={onRun}
    >
      <span className="grow">{entry.label}</span>
      <span className="palette-aside">{entry.unavailable ? 'Not available now' : entry.aside}</span>
    </div>
  )
}

type KeyEffect = 'next' | 'previous' | 'first' | 'last' | 'run'

function keyEffect({ key, ctrlKey }: KeyboardEvent): KeyEffect | null {
  switch (key) {
    case 'ArrowDown':
      return 'next'
    case 'ArrowUp':
      return 'previous'
    case 'PageDown':
      return 'last'
    case 'PageUp':
      return 'first'
    case 'End':
      return ctrlKey ? 'last' : null
    case 'Home':
      return ctrlKey ? 'first' : null
    case 'Enter':
      return 'run'
    default:
      return null
  }
}
