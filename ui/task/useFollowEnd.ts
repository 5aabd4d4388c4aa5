import { type RefObject, useEffect, useEffectEvent, useRef } from 'react'
import { bringIntoView } from '../kit/index.ts'

const NEAR_PX = 200

/**
 * Keeps the end of a page in view while it grows, for a user who is there. `growth` changes with everything that
 * is worth following; nobody is moved who has scrolled away, or has just opened something to read it. What is there
 * to be read, which `findText` gives, is shown from its start: an answer, or a decision before its buttons are in reach.
 */
export function useFollowEnd(
  end: RefObject<HTMLElement | null>,
  growth: string,
  findText: () => Element | undefined,
  /** Hears what has come into view since the page was opened. */
  onShown: (text: Element) => void,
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

  const follow = useEffectEvent(() => {
    const text = findText()
    const target = text ?? end.current
    const block = text ? 'start' : 'end'
    if (arrived.current && target) bringIntoView(target, block)
    else target?.scrollIntoView({ block })
    if (arrived.current && text) onShown(text)
    arrived.current = true
  })

  // A banner above the page, or a smaller window, would push the end below its lower edge.
  const stay = useEffectEvent(() => {
    if (arrived.current && nearEnd.current && !findText()) end.current?.scrollIntoView({ block: 'end' })
  })
  useEffect(() => {
    const scroller = end.current?.closest('main')
    if (!scroller) return
    const observer = new ResizeObserver(() => stay())
    observer.observe(scroller)
    return () => observer.disconnect()
  }, [end])

  useEffect(() => {
    if (!nearEnd.current) return
    const frame = requestAnimationFrame(() => follow())
    return () => cancelAnimationFrame(frame)
  }, [growth])
}
