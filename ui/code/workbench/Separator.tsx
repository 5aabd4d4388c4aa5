import type { KeyboardEvent } from 'react'
import type { PaneSizes, ResizablePanes } from './usePaneSizes.ts'

interface Props {
  readonly pane: keyof PaneSizes
  readonly label: string
  readonly panes: ResizablePanes
}

const STEP_PX = 20
/** The arrow that makes the pane larger, and the one that makes it smaller. */
const KEYS: Readonly<Record<keyof PaneSizes, readonly [string, string]>> = {
  side: ['ArrowRight', 'ArrowLeft'],
  ai: ['ArrowLeft', 'ArrowRight'],
  term: ['ArrowUp', 'ArrowDown'],
}

/** The edge of a pane, to be dragged, or moved with the arrow keys. */
export function Separator({ pane, label, panes }: Props) {
  const press = (event: KeyboardEvent) => {
    const at = KEYS[pane].indexOf(event.key)
    if (at < 0) return
    event.preventDefault()
    panes.grow(pane, at === 0 ? STEP_PX : -STEP_PX)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a line that can be moved is no `hr`
    <div
      className="separator"
      data-pane={pane}
      role="separator"
      tabIndex={0}
      aria-label={label}
      aria-orientation={pane === 'term' ? 'horizontal' : 'vertical'}
      aria-valuenow={panes.sizes[pane]}
      onPointerDown={event => panes.drag(pane, event)}
      onKeyDown={press}
    />
  )
}
