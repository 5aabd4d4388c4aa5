import { type KeyboardEvent, useState } from 'react'
import { revealAnchor } from '../../app/revealAnchor.ts'
import { Icon } from '../../kit/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { searchSettings } from './searchSettings.ts'
import type { SettingsIndexEntry } from './settingsIndex.ts'
import { settingsRoute, settingsSectionLabel } from './settingsSections.ts'

const LIST_ID = 'settings-found'
const optionId = (entry: SettingsIndexEntry) => `${LIST_ID}-${entry.anchor}`

/** Finds a single setting and brings it into view, whichever section shows. */
export function SettingsSearch() {
  const [query, setQuery] = useState('')
  const [index, setIndex] = useState(0)
  const text = query.trim()
  const found = text ? searchSettings(text) : []
  const active = found[index]

  const search = (next: string) => {
    setQuery(next)
    setIndex(0)
  }
  const choose = (entry: SettingsIndexEntry) => {
    search('')
    appStore.go(settingsRoute(entry.section))
    revealAnchor(entry.anchor)
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Escape' && query) search('')
    else if (event.key === 'Enter' && active) choose(active)
    else if (event.key === 'ArrowDown' && active) setIndex((index + 1) % found.length)
    else if (event.key === 'ArrowUp' && active) setIndex((index + found.length - 1) % found.length)
    else return
    event.preventDefault()
  }
  return (
    <search className="search-field settings-search">
      <Icon name="search" size={15} />
      <input
        className="text-field"
        type="search"
        placeholder="Search settings"
        aria-label="Search settings"
        role="combobox"
        aria-expanded={text !== ''}
        aria-controls={LIST_ID}
        aria-activedescendant={active && optionId(active)}
        autoComplete="off"
        spellCheck={false}
        value={query}
        onChange={event => search(event.target.value)}
        onKeyDown={onKeyDown}
      />
      {active && (
        <div
          id={LIST_ID}
          className="menu"
          role="listbox"
          aria-label="Matching settings"
          onMouseDown={event => event.preventDefault()}
        >
          {found.map((entry, at) => (
            // biome-ignore lint/a11y/useFocusableInteractive lint/a11y/useKeyWithClickEvents: the field keeps the focus and works the list
            <div
              key={entry.anchor}
              id={optionId(entry)}
              className="row"
              role="option"
              aria-selected={entry === active}
              // A list that appears under a resting pointer must not take the selection from the keys.
              onPointerMove={() => at !== index && setIndex(at)}
              onClick={() => choose(entry)}
            >
              <span className="grow">{entry.label}</span>
              <span className="hint">{settingsSectionLabel(entry.section)}</span>
            </div>
          ))}
        </div>
      )}
      {text && !active && (
        <p className="menu" role="status">
          Nothing matches “{text}”. Try “budget”, “key” or “login”.
        </p>
      )}
    </search>
  )
}
