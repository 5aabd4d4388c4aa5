import type { PageElement } from './inPage.ts'

/** Of a list that draws only the rows in sight. */
export interface DrawnRows {
  /** Where its first row stands, then what that consists of. Nothing when no row comes before it. */
  readonly first: readonly string[]
  /** The same of its last row, when more come after it. */
  readonly last: readonly string[]
}

interface Scrolling extends PageElement {
  readonly clientTop: number
  readonly clientHeight: number
  readonly scrollHeight: number
  readonly children: Iterable<Scrolling>
  readonly parentElement: Scrolling | null
}

declare const document: {
  readonly scrollingElement: Scrolling | null
  querySelectorAll(selector: string): Iterable<Scrolling>
}
declare const getComputedStyle: (element: PageElement) => { readonly overflowY: string }

/**
 * Finds the lists that draw only the rows in sight. They keep room for the others by sizes that the page's code gives to them,
 * or to empty rows. Runs in the page, and gets there as its own source text.
 */
export function findDrawnRows(codeEditor: string): readonly DrawnRows[] {
  const SIZED = '[style*=px]'
  const SHOWN = 'img, svg, canvas, video, iframe, input, textarea, select'
  const MAX_PLACES = 20
  const page = document.scrollingElement
  const isShown = (element: PageElement) =>
    /\S/.test(element.textContent) || element.matches(SHOWN) || element.querySelector(SHOWN) !== null
  const scrolledBy = (element: Scrolling | null): Scrolling | null => {
    if (!element || element === page) return page
    const isScrolled = element.scrollHeight > element.clientHeight
    return isScrolled && /auto|scroll/.test(getComputedStyle(element).overflowY)
      ? element
      : scrolledBy(element.parentElement)
  }
  const edgesOf = (element: PageElement) => {
    const { top, height } = element.getBoundingClientRect()
    return { element, top, bottom: top + height, height }
  }
  const sightOf = (list: Scrolling) => {
    const top = list === page ? 0 : list.getBoundingClientRect().top + list.clientTop
    return { top, bottom: top + list.clientHeight }
  }
  /** From one end, as many as tell that it is a list. */
  const rowsIn = (room: PageElement, from: 'top' | 'bottom'): readonly ReturnType<typeof edgesOf>[] => {
    const sign = from === 'top' ? 1 : -1
    const parts = [...room.children].map(edgesOf).filter(({ height }) => height > 0)
    const rows: ReturnType<typeof edgesOf>[] = []
    for (const part of parts.toSorted((one, other) => sign * (one[from] - other[from]))) {
      if (rows.length < 3 && isShown(part.element)) rows.push(part)
    }
    const [only, ...more] = rows
    return only && more.length === 0 && only.element.matches(SIZED) ? rowsIn(only.element, from) : rows
  }
  const placesIn = (row: PageElement) =>
    [row, ...row.querySelectorAll('*')].slice(0, MAX_PLACES).map(element => {
      const { x, y, width, height } = element.getBoundingClientRect()
      return [x, y, width, height].map(Math.round).join()
    })
  const sized = [...document.querySelectorAll(SIZED)]
  // An empty row, or its only cell, may have the size.
  const rooms = new Set(sized.flatMap(each => [each, each.parentElement, each.parentElement?.parentElement]))
  const found = new Map<PageElement, DrawnRows>()
  for (const room of rooms) {
    const list = room ? scrolledBy(room) : null
    if (!room || !list || found.has(list)) continue
    const sight = sightOf(list)
    const start = room === list ? sight.top - list.scrollTop : edgesOf(room).top
    const end = room === list ? start + list.scrollHeight : edgesOf(room).bottom
    const isInSight = start < sight.bottom && end > sight.top
    if (!isInSight || room.closest(codeEditor)) continue
    /** The row at one end, if there is room for more beyond it. */
    const lastTowards = (from: 'top' | 'bottom') => {
      const isBeyond = from === 'top' ? start < sight.top : end > sight.bottom
      const [row, next, third] = isBeyond ? rowsIn(room, from) : []
      if (!row || !next || !third) return []
      const left = from === 'top' ? row.top - start : end - row.bottom
      // What is in sight is full of rows.
      const isFull =
        from === 'top' ? row.top < sight.top + row.height : row.bottom > sight.bottom - row.height
      return isFull && left > row.height * 0.9 ? placesIn(row.element) : []
    }
    const rows = { first: lastTowards('top'), last: lastTowards('bottom') }
    if (rows.first.length + rows.last.length > 0) found.set(list, rows)
  }
  return [...found.values()]
}
