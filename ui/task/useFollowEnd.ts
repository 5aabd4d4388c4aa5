import { type RefObject, useEffect, useRef } from 'react'
import { bringIntoView } from '../kit/index.ts'

const NEAR_PX = 200

/**
 * Keeps the end of a page in view while it grows, for a user who is there. `growth` changes with everything that
 * is worth following; nobody is moved who has scrolled away, or has just opened something to read it.
 */
export function useFollowEnd(end: RefObject<HTMLElement | null>, growth: string): void {
  const nearEnd = useRef(true)
  const arrived = useRef(false)

  useEffect(() => {
    const scroller = end.current?.closest('main')
    if (!scroller) return
    const onScroll = () => {
      const left = scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight
      nearEnd.current = left < NEAR_PX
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
      if (!end.current) return
      if (arrived.current) bringIntoView(end.current, 'end')
      else end.current.scrollIntoView({ block: 'end' })
      arrived.current = true
    })
    return () => cancelAnimationFrame(frame)
  }, [end, growth])
}
