import { type RefObject, useState } from 'react'
import { flushSync } from 'react-dom'

interface HiddenPart {
  readonly shown: boolean
  readonly show: () => void
  readonly toggle: () => void
}

/** A part beside the editor that the user shows and hides. The keyboard goes along into its field, and back. */
export function useHiddenPart(
  part: RefObject<{ focus(): void } | null>,
  options: { readonly shownAtFirst: boolean; readonly backToEditor: () => void },
): HiddenPart {
  const [shown, setShown] = useState(options.shownAtFirst)
  return {
    shown,
    show: () => setShown(true),
    toggle() {
      const hadFocus = shown && document.activeElement?.closest('.terminal, .code-ai')
      // What is hidden can't take the focus.
      flushSync(() => setShown(!shown))
      if (!shown) part.current?.focus()
      else if (hadFocus) options.backToEditor()
    },
  }
}
