import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { isTypingTarget } from '../../app/keys.ts'

/** Whoever comes back from another view goes on where they were writing, or in the editor where that has gone. */
export function useWritingPlace(
  workbench: RefObject<HTMLElement | null>,
  { visible, backToEditor }: { readonly visible: boolean; readonly backToEditor: () => void },
): void {
  const place = useRef<HTMLElement>(null)
  useEffect(() => {
    const { current } = workbench
    const follow = (event: FocusEvent) => {
      const [target = null] = event.composedPath()
      if (isTypingTarget(target)) place.current = target
    }
    current?.addEventListener('focusin', follow)
    return () => current?.removeEventListener('focusin', follow)
  }, [workbench])

  const arrive = useEffectEvent(() => {
    if (!place.current) return
    place.current.focus({ preventScroll: true })
    if (!place.current.matches(':focus')) backToEditor()
  })
  // Before the page looks for a heading to begin at.
  useLayoutEffect(() => {
    if (visible) arrive()
  }, [visible])
}
