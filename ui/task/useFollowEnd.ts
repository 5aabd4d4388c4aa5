import { type RefObject, useEffect, useRef } from 'react'
import { bringIntoView } from '../kit/index.ts'

const NEAR_PX = 200

/**
 * Keeps the end of a page in view while it grows, for a user who is there. `growth` changes with everything that
 * is worth following; nobody is moved who has scrolled away, or has just opened something to read it. What waits
 * for the user's decision is shown from its start, so that it is read before the buttons below it are in reach.
 */
export function useFollowEnd(
  end: RefObject<HTMLElement | null>,
  waiting: RefObject<HTMLElement | null>,
  growth: string,
): void {
  const nearEnd = useRef(true)
  const arrived = useRef(false)

  useEffect(() => {
    const scroller = end.current?.closest('main')
    if (!scroller) return
    let top = scroller.scrollTop
    const onScroll = () => {
      const left = scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight
      if (left < NEAR_PX) nearEnd.current = true
      // The page's own way to a distant end leads down; only the user turns back.
      else if (scroller.scrollTop < top) nearEnd.current = false
      top = scroller.scrollTop
    }
    const onToggle = ({ target }: Event) => {
      if (target instanceof HTMLDetailsElement && target.open) nearEnd.current = false
      else onScroll()
    }
    scroller.addEventListener('scroll', onScroll, { passive: true })
    // Capturing, since this event doesn't bubble.
    scroller.addEventListener('toggle', onToggle, true)
    return () => {
      scroller.removeEventListener('scroll', onScroll)
      scroller.removeEventListener('toggle', onToggle, true)
    }
  }, [end])

  useEffect(() => {
    if (!nearEnd.current) return
    const frame = requestAnimationFrame(() => {
      const target = waiting.current ?? end.current
      const block = waiting.current ? 'start' : 'end'
      if (arrived.current && target) bringIntoView(target, block)
      else target?.scrollIntoView({ block })
      arrived.current = true
    })
    return () => cancelAnimationFrame(frame)
  }, [end, waiting, growth])
}
