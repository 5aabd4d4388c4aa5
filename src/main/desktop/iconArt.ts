import { encodePng } from './png.ts'

export type TrayState = 'idle' | 'running' | 'attention' | 'off'

/** Red, green, blue and alpha, from 0 to 255. */
type Colour = readonly [number, number, number, number]

/** A convex area in pixel units: `covers` is only asked about points between `from` and `to`, on both axes. */
interface Shape {
  readonly from: readonly [number, number]
  readonly to: readonly [number, number]
  covers(x: number, y: number): boolean
}

interface Layer {
  readonly shape: Shape
  readonly colour: Colour
}

const GREY: Colour = [138, 138, 133, 255]
const FAINT_GREY: Colour = [138, 138, 133, 110]
const AMBER: Colour = [190, 118, 16, 255]
const OFF_RED: Colour = [192, 71, 59, 255]
const INK: Colour = [17, 17, 17, 255]
const PAPER: Colour = [247, 247, 245, 255]
const FAINT_PAPER: Colour = [247, 247, 245, 41]
const WHITE: Colour = [255, 255, 255, 255]

/** The mark: a triangle of ten sites, two of them unlit. The first is the apex. */
const SITES = [
  { x: 0, row: 0, lit: true },
  { x: -1, row: 1, lit: true },
  { x: 1, row: 1, lit: true },
  { x: -2, row: 2, lit: true },
  { x: 0, row: 2, lit: true },
  { x: 2, row: 2, lit: true },
  { x: -3, row: 3, lit: true },
  { x: -1, row: 3, lit: false },
  { x: 1, row: 3, lit: false },
  { x: 3, row: 3, lit: true },
] as const
type Site = (typeof SITES)[number]
const APEX = SITES[0]
const MARK_UNITS = 7.5
const DOT_UNITS = 1.5

/** Where the mark stands in an icon, in pixels. */
interface Placement {
  readonly unit: number
  readonly dot: number
  readonly offset: number
}

/** Small icons have their dots on the pixel grid. */
const TRAY_PLACEMENTS: Readonly<Record<number, Placement>> = {
  16: { unit: 2, dot: 3, offset: 0 },
  20: { unit: 2.5, dot: 3.75, offset: 0.625 },
  24: { unit: 3, dot: 4, offset: 0.75 },
  32: { unit: 4, dot: 6, offset: 1 },
}
const APP_PLACEMENTS: Readonly<Record<number, Placement>> = {
  16: { unit: 1.6, dot: 2.6, offset: 2 },
  32: { unit: 3, dot: 4.6, offset: 4.75 },
}

export function trayMark(size: number, state: TrayState): readonly Layer[] {
  const placement = TRAY_PLACEMENTS[size] ?? centred(size, 15 / 16)
  const dots = (colourOf: (site: Site) => Colour | null) => dotLayers(placement, colourOf)
  switch (state) {
    case 'running':
      return dots(() => GREY)
    case 'attention':
      return dots(site => (site === APEX ? AMBER : site.lit ? GREY : null))
    case 'off': {
      const [low, high] = [0.14 * size, 0.86 * size]
      const bar = segment(low, high, high, low, Math.max(1.6, 0.13 * size))
      return [...dots(site => (site.lit ? FAINT_GREY : null)), { shape: bar, colour: OFF_RED }]
    }
    case 'idle':
      return dots(site => (site.lit ? GREY : null))
  }
}

/** The application's own mark, on a square that shows on every background. */
export function appMark(size: number): readonly Layer[] {
  const placement = APP_PLACEMENTS[size] ?? centred(size, 0.56)
  const unlit = size >= 64 ? FAINT_PAPER : null
  return [
    { shape: roundedSquare(size, 0, 0.225 * size), colour: INK },
    ...dotLayers(placement, site => (site.lit ? PAPER : unlit)),
  ]
}

/** The small mark on the taskbar entry while something waits for the user. */
export function overlayMark(size: number): readonly Layer[] {
  const centre = size / 2
  return [
    { shape: disc(centre, centre, 0.46 * size), colour: WHITE },
    { shape: disc(centre, centre, 0.34 * size), colour: AMBER },
  ]
}

/** The PNG file of a square image. */
export function render(size: number, layers: readonly Layer[]): Uint8Array {
  return encodePng(size, size, paint(size, layers))
}

/** The pixels of a square image, four bytes each; `samples` is how often each pixel is looked at on each axis. */
export function paint(size: number, layers: readonly Layer[], samples = 4): Uint8Array {
  // The colours are multiplied by their alpha until the end, as "over" needs it.
  const blended = new Float64Array(size * size * 4)
  for (const { shape, colour } of layers) {
    const [left, right] = pixelsOf(shape, 0, size)
    const [top, bottom] = pixelsOf(shape, 1, size)
    for (let y = top; y < bottom; y++) {
      /** Blends single pixels in from one side until one is wholly covered; gives where that lies. */
      const inward = (start: number, end: number, step: 1 | -1): number => {
        for (let x = start; x !== end; x += step) {
          const share = coverage(shape, x, y, samples)
          if (share === 1) return x
          blend(blended, y * size + x, 1, colour, share)
        }
        return end
      }
      // A convex shape covers all that lies between two covered pixels.
      const from = inward(left, right, 1)
      const to = from < right ? inward(right - 1, from, -1) : from - 1
      blend(blended, y * size + from, to - from + 1, colour, 1)
    }
  }
  return toBytes(blended)
}

export function disc(cx: number, cy: number, r: number): Shape {
  return {
    from: [cx - r, cy - r],
    to: [cx + r, cy + r],
    covers: (x, y) => (x - cx) ** 2 + (y - cy) ** 2 <= r ** 2,
  }
}

function segment(x1: number, y1: number, x2: number, y2: number, width: number): Shape {
  const [dx, dy, reach] = [x2 - x1, y2 - y1, width / 2]
  return {
    from: [Math.min(x1, x2) - reach, Math.min(y1, y2) - reach],
    to: [Math.max(x1, x2) + reach, Math.max(y1, y2) + reach],
    covers(x, y) {
      const along = ((x - x1) * dx + (y - y1) * dy) / (dx ** 2 + dy ** 2)
      const nearest = Math.min(1, Math.max(0, along))
      return (x - x1 - nearest * dx) ** 2 + (y - y1 - nearest * dy) ** 2 <= reach ** 2
    },
  }
}

function roundedSquare(size: number, inset: number, radius: number): Shape {
  const [low, high] = [inset + radius, size - inset - radius]
  const beyond = (at: number) => Math.max(low - at, 0, at - high)
  return {
    from: [inset, inset],
    to: [size - inset, size - inset],
    covers: (x, y) => beyond(x) ** 2 + beyond(y) ** 2 <= radius ** 2,
  }
}

function centred(size: number, fraction: number): Placement {
  const unit = (size * fraction) / MARK_UNITS
  return { unit, dot: DOT_UNITS * unit, offset: (size - MARK_UNITS * unit) / 2 }
}

function dotLayers({ unit, dot, offset }: Placement, colourOf: (site: Site) => Colour | null): Layer[] {
  return SITES.flatMap(site => {
    const colour = colourOf(site)
    if (!colour) return []
    const [x, y] = [site.x + MARK_UNITS / 2, site.row * 2 + DOT_UNITS / 2]
    return [{ shape: disc(offset + x * unit, offset + y * unit, dot / 2), colour }]
  })
}

/** The first pixel that a shape may touch on an axis, and the one after the last. */
function pixelsOf({ from, to }: Shape, axis: 0 | 1, size: number): [number, number] {
  return [Math.max(0, Math.floor(from[axis])), Math.min(size, Math.ceil(to[axis]))]
}

/** The share of a pixel that a shape covers. */
function coverage(shape: Shape, x: number, y: number, samples: number): number {
  let hits = 0
  for (let row = 0; row < samples; row++) {
    for (let column = 0; column < samples; column++) {
      if (shape.covers(x + (column + 0.5) / samples, y + (row + 0.5) / samples)) hits++
    }
  }
  return hits / samples ** 2
}

/** Lays a colour over some pixels of a row, of which the given share is covered. */
function blend(pixels: Float64Array, first: number, count: number, colour: Colour, share: number): void {
  const alpha = (share * colour[3]) / 255
  for (let at = first * 4; at < (first + count) * 4; at += 4) {
    for (let channel = 0; channel < 4; channel++) {
      const value = channel < 3 ? (colour[channel] ?? 0) : 1
      pixels[at + channel] = value * alpha + (pixels[at + channel] ?? 0) * (1 - alpha)
    }
  }
}

function toBytes(blended: Float64Array): Uint8Array {
  const bytes = new Uint8Array(blended.length)
  for (let at = 0; at < bytes.length; at += 4) {
    const alpha = blended[at + 3] ?? 0
    if (alpha === 0) continue
    for (let channel = at; channel < at + 3; channel++)
      bytes[channel] = Math.round((blended[channel] ?? 0) / alpha)
    bytes[at + 3] = Math.round(alpha * 255)
  }
  return bytes
}
