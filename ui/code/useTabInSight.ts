import { type RefObject, useEffect } from 'react'

/** Scrolls a strip of tabs to the one in use, also when something takes room from the strip. */
export function useTabInSight(
  strip: RefObject<HTMLElement | null>,
  /** Finds the tab in use; another `used` means another tab. */
  selector: string,
  used: string | null | undefined,
): void {
  useEffect(() => {
    const tab = used && strip.current?.querySelector(selector)
    if (!strip.current || !tab) return
    const sizes = new ResizeObserver(() => tab.scrollIntoView({ block: 'nearest', inline: 'nearest' }))
    sizes.observe(strip.current)
    sizes.observe(tab)
    return () => sizes.disconnect()
  }, [strip, selector, used])
}
