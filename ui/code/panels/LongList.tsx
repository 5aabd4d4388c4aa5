import { type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'

/** As the style sheet has it. */
const ROW_HEIGHT = 28
/** So many further rows are drawn on both sides, for the next turn of the wheel. */
const AHEAD = 20

interface Props<Row> {
  readonly className: string
  readonly rows: readonly Row[]
  readonly idOf: (row: Row) => string
  readonly draw: (row: Row) => ReactNode
  /** Stays drawn wherever the list is scrolled to. */
  readonly held?: string | undefined
}

/** A list of very many rows, of which only those in sight are drawn, and the one with the keyboard. */
export function LongList<Row>({ className, rows, idOf, draw, held }: Props<Row>) {
  const list = useRef<HTMLDivElement>(null)
  const { first, end } = useRowsInSight(list)
  const [focused, setFocused] = useState<string>()
  const kept = focused ?? held
  const keptAt = useMemo(
    () => (kept === undefined ? -1 : rows.findIndex(row => idOf(row) === kept)),
    [rows, idOf, kept],
  )
  const drawn = rows.slice(first, end).map((row, index) => ({ row, at: first + index }))
  const keptRow = keptAt < first || keptAt >= end ? rows[keptAt] : undefined
  if (keptRow) drawn.push({ row: keptRow, at: keptAt })
  return (
    <div ref={list} className={className}>
      <ul className="long-list" style={{ height: rows.length * ROW_HEIGHT }}>
        {drawn.map(({ row, at }) => (
          <li
            key={idOf(row)}
            style={{ top: at * ROW_HEIGHT }}
            aria-posinset={at + 1}
            aria-setsize={rows.length}
            onFocus={() => setFocused(idOf(row))}
            onBlur={() => setFocused(undefined)}
          >
            {draw(row)}
          </li>
        ))}
      </ul>
    </div>
  )
}

function useRowsInSight(list: RefObject<HTMLElement | null>): {
  readonly first: number
  readonly end: number
} {
  const [range, setRange] = useState({ first: 0, end: 0 })
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return
    const look = () => {
      // Drawn anew only every few rows.
      const top = Math.floor(element.scrollTop / ROW_HEIGHT / AHEAD) * AHEAD
      const shown = Math.ceil(element.clientHeight / ROW_HEIGHT / AHEAD) * AHEAD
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
  }, [list])
  return range
}
