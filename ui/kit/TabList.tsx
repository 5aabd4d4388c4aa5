import type { KeyboardEvent, ReactNode } from 'react'

export interface TabListProps<Id extends string> {
  readonly label: string
  readonly tabs: readonly { readonly id: Id; readonly label: ReactNode }[]
  readonly selected: Id
  readonly onSelect: (id: Id) => void
  /** The element that shows what the selected tab stands for, a `tabpanel` labelled by `tabId`. */
  readonly panelId: string
}

export const tabId = (panelId: string, id: string): string => `${panelId}-${id}`

/** Tabs over one panel: the keyboard stops at the selected one, and the arrows select the others in a circle. */
export function TabList<Id extends string>({ label, tabs, selected, onSelect, panelId }: TabListProps<Id>) {
  const move = (event: KeyboardEvent<HTMLElement>) => {
    const from = tabs.findIndex(({ id }) => id === selected)
    const to = { ArrowRight: from + 1, ArrowLeft: from - 1, Home: 0, End: -1 }[event.key]
    const tab = to === undefined ? undefined : tabs.at(to % tabs.length)
    if (!tab) return
    event.preventDefault()
    onSelect(tab.id)
    document.getElementById(tabId(panelId, tab.id))?.focus()
  }
  return (
    <div className="tabs" role="tablist" aria-label={label} onKeyDown={move}>
      {tabs.map(({ id, label: text }) => (
        <button
          key={id}
          id={tabId(panelId, id)}
          type="button"
          className="tab"
          role="tab"
          aria-selected={id === selected}
          aria-controls={panelId}
          tabIndex={id === selected ? 0 : -1}
          onClick={() => onSelect(id)}
        >
          {text}
        </button>
      ))}
    </div>
  )
}
