import { type PointerEvent, useState } from 'react'

/** In pixels: the width of the side and AI panels, and the height of the terminal. */
export interface PaneSizes {
  readonly side: number
  readonly ai: number
  readonly term: number
}

const LIMITS: Readonly<Record<keyof PaneSizes, readonly [min: number, max: number]>> = {
  side: [180, 520],
  ai: [300, 760],
  term: [120, 640],
}

export interface ResizablePanes {
  readonly sizes: PaneSizes
  /** Begins to drag the separator of a pane. */
  readonly drag: (pane: keyof PaneSizes, event: PointerEvent<HTMLElement>) => void
  readonly grow: (pane: keyof PaneSizes, by: number) => void
}

/** The sizes of the panes, chosen by the room there is at first and then by the user. */
export function usePaneSizes(): ResizablePanes {
  const [sizes, setSizes] = useState(() => sizesFor(window.innerWidth))
  const resize = (pane: keyof PaneSizes, size: number) => {
    const [min, max] = LIMITS[pane]
    setSizes(now => ({ ...now, [pane]: Math.min(max, Math.max(min, size)) }))
  }
  return {
    sizes,
    drag(pane, event) {
      event.preventDefault()
      const { currentTarget: separator, clientX: x, clientY: y, pointerId } = event
      const start = sizes[pane]
      const follow = (now: globalThis.PointerEvent) =>
        resize(pane, start + { side: now.clientX - x, ai: x - now.clientX, term: y - now.clientY }[pane])
      separator.setPointerCapture(pointerId)
      separator.addEventListener('pointermove', follow)
      separator.addEventListener(
        'lostpointercapture',
        () => separator.removeEventListener('pointermove', follow),
        { once: true },
      )
    },
    grow: (pane, by) => resize(pane, sizes[pane] + by),
  }
}

function sizesFor(width: number): PaneSizes {
  if (width < 1300) return { side: 200, ai: 300, term: 200 }
  if (width < 1600) return { side: 230, ai: 360, term: 230 }
  return { side: 260, ai: 420, term: 260 }
}
