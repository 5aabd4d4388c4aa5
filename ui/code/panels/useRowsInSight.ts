import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** So many further rows are drawn on both sides, for the next turn of the wheel. */
const AHEAD = 20

interface RowsInSight {
  readonly list: RefObject<HTMLDivElement | null>
  readonly first: number
  readonly end: number
}

/** Which rows of a list to draw, all of one height: those that the element shows as it is scrolled and sized. */
export function useRowsInSight(height: number): RowsInSight {
  const list = useRef<HTMLDivElement>(null)
  const [{ first, end }, setRange] = useState({ first: 0, end: 0 })
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return
    const look = () => {
      // Drawn anew only every few rows.
      const top = Math.floor(element.scrollTop / height / AHEAD) * AHEAD
      const shown = Math.ceil(element.clientHeight / height / AHEAD) * AHEAD
      const next = { first: Math.max(0, top - AHEAD), end: top + shown + 2 * AHEAD }
      setRange(now => (now.first === next.first && now.end === next.end ? now : next))
    }
    look()
    element.addEventListener('scroll', look, { passive: true })
    const sizes = new ResizeObserver(look)
    sizes.observe(element)
    return () => {
      element.removeEventListener('scroll', look)
      sizes.disconnect()
    }
  }, [height])
  return { list, first, end }
}
