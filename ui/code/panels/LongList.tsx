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
  /** Is brought into sight. */
  readonly wanted?: string | undefined
}

/**
 * A list of very many rows. Only those in sight are drawn, and those around the one where the keyboard was last, so that
 * it can go on from there.
 */
export function LongList<Row>({ className, rows, idOf, draw, wanted }: Props<Row>) {
  const list = useRef<HTMLDivElement>(null)
  const { first, end } = useRowsInSight(list)
  const [focused, setFocused] = useState<string>()
  const kept = wanted ?? focused
  const keptAt = useMemo(
    () => (kept === undefined ? Number.NaN : rows.findIndex(row => idOf(row) === kept)),
    [rows, idOf, kept],
  )
  useLayoutEffect(() => {
    if (wanted !== undefined) bringIntoSight(list.current, keptAt)
  }, [wanted, keptAt])

  const around = [keptAt - 1, keptAt, keptAt + 1]
  const inSight = rows.slice(first, end).map((_, index) => first + index)
  const drawn = [...around.filter(at => at < first), ...inSight, ...around.filter(at => at >= end)]
  return (
    <div ref={list} className={className}>
      <ul className="long-list" style={{ height: rows.length * ROW_HEIGHT }}>
        {drawn.map(at => {
          const row = rows[at]
          return (
            row && (
              <li
                key={idOf(row)}
                style={{ top: at * ROW_HEIGHT }}
                aria-posinset={at + 1}
                aria-setsize={rows.length}
                onFocus={() => setFocused(idOf(row))}
              >
                {draw(row)}
              </li>
            )
          )
        })}
      </ul>
    </div>
  )
}

function bringIntoSight(list: HTMLElement | null, row: number): void {
  if (!list) return
  const top = row * ROW_HEIGHT
  const { scrollTop, clientHeight } = list
  if (top < scrollTop || top + ROW_HEIGHT > scrollTop + clientHeight) list.scrollTo(0, top - clientHeight / 2)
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
