import { type RefObject, useState } from 'react'
import { flushSync } from 'react-dom'

interface HiddenPart {
  readonly shown: boolean
  readonly show: () => void
  /** For a button: shows or hides it. */
  readonly toggle: () => void
  /** For its key, which also leads into it from elsewhere, so that nothing is typed where the user just was. */
  readonly reach: () => void
}

interface Options {
  /** What surrounds it, as a selector. */
  readonly area: string
  readonly shownAtFirst: boolean
  readonly backToEditor: () => void
}

/** A part beside the editor that the user shows and hides. The keyboard goes along into its field, and back. */
export function useHiddenPart(
  part: RefObject<{ focus(): void } | null>,
  { area, shownAtFirst, backToEditor }: Options,
): HiddenPart {
  const [shown, setShown] = useState(shownAtFirst)
  const hasFocus = () => Boolean(document.activeElement?.closest(area))
  const toggle = () => {
    const hadFocus = shown && hasFocus()
    // What is hidden can't take the focus.
    flushSync(() => setShown(!shown))
    if (!shown) part.current?.focus()
    else if (hadFocus) backToEditor()
  }
  return {
    shown,
    show: () => setShown(true),
    toggle,
    reach: () => (shown && !hasFocus() ? part.current?.focus() : toggle()),
  }
}
