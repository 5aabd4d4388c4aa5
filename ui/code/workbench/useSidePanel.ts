import { type RefObject, useState } from 'react'
import { useUnclaimedKeys } from '../../app/keys.ts'
import type { SidePanelName } from './ActivityBar.tsx'

/** Below this width the side panel lies over the editor, as the style sheet says. */
const NARROW_PX = 860

export interface SidePanelState {
  /** The chosen panel, also while it is out of the way. */
  readonly name: SidePanelName | null
  readonly shown: boolean
  readonly choose: (name: SidePanelName | null) => void
  /** Takes the panel off the editor, where it lies over it. What was typed and found in it stays. */
  readonly clearEditor: () => void
}

/** Which panel stands left of the editor. One that lies over it also goes with Escape. */
export function useSidePanel(
  workbench: RefObject<HTMLElement | null>,
  { visible, backToEditor }: { readonly visible: boolean; readonly backToEditor: () => void },
): SidePanelState {
  const [name, setName] = useState<SidePanelName | null>('files')
  const [away, setAway] = useState(false)
  const shown = name !== null && !away
  const liesOverEditor = () => (workbench.current?.clientWidth ?? NARROW_PX) < NARROW_PX
  const clearEditor = () => {
    if (liesOverEditor()) setAway(true)
  }
  useUnclaimedKeys(event => {
    if (event.key !== 'Escape' || !visible || !shown || !liesOverEditor()) return
    if (document.querySelector('[aria-modal="true"]')) return
    event.preventDefault()
    if (document.activeElement?.closest('.code-side')) backToEditor()
    setAway(true)
  })
  return {
    name,
    shown,
    choose(next) {
      // The field that has the keyboard goes with its panel.
      if (next === null && document.activeElement?.closest('.code-side')) backToEditor()
      setName(next)
      setAway(false)
    },
    clearEditor,
  }
}
