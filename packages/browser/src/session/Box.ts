/** Where an element stands, in pixels. */
export interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** Larger elements may not fit into the browser's window. They are clicked in the middle of what shows of them. */
const MAX_HEIGHT = 500

/** Whether a click on the middle of `outer` lands on `inner`, as far as can be told. */
export function isInMiddle(inner: Box, outer: Box): boolean {
  const x = outer.x + outer.width / 2
  const y = outer.y + outer.height / 2
  const isBeside = x < inner.x || x > inner.x + inner.width
  if (isBeside) return false
  return outer.height > MAX_HEIGHT || (y >= inner.y && y <= inner.y + inner.height)
}

/** Whether all of `inner` lies in `outer`. */
export function isWithin(inner: Box, outer: Box): boolean {
  return (
    inner.x >= outer.x &&
    inner.y >= outer.y &&
    inner.x + inner.width <= outer.x + outer.width &&
    inner.y + inner.height <= outer.y + outer.height
  )
}

/** Whether one stands in the column of the other. */
export function isAbove(head: Box, field: Box): boolean {
  const start = Math.max(head.x, field.x)
  const end = Math.min(head.x + head.width, field.x + field.width)
  return end - start > Math.min(head.width, field.width) / 2
}

const BOX = /^box=([-\d.e]+),([-\d.e]+),([-\d.e]+),([-\d.e]+)$/

/** Reads "box=8,8,300,100"; what stands in a frame is counted from the frame's corner. */
export function readBox(flags: readonly string[], frame: Pick<Box, 'x' | 'y'>): Box | null {
  for (const flag of flags) {
    const [, ...numbers] = BOX.exec(flag) ?? []
    const [x, y, width, height] = numbers.map(Number)
    if (x === undefined || y === undefined || width === undefined || height === undefined) continue
    return { x: frame.x + x, y: frame.y + y, width, height }
  }
  return null
}
