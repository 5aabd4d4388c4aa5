import type { PixelImage } from '../platform.ts'
import { user32 } from './user32.ts'

const HEADER_BYTES = 40
const ICON_VERSION = 0x00030000
const SMALL_ICON_WIDTH = 49

/** How wide the icons in tray and taskbar are. */
export function smallIconSize(): number {
  return user32().systemMetric(SMALL_ICON_WIDTH)
}

/** The handle of an icon from a PNG or from `iconBytes`; 0 when Windows can't read it. Whoever asks destroys it. */
export function makeIcon(bytes: Uint8Array, size = smallIconSize()): number {
  return user32().createIcon(bytes, bytes.length, true, ICON_VERSION, size, size, 0)
}

/** The picture that fits best, as Windows keeps icons: a header, the rows from below, and a mask that hides nothing. */
export function iconBytes(sizes: readonly PixelImage[], wanted: number): Uint8Array {
  const bySize = [...sizes].sort((a, b) => a.size - b.size)
  const image = bySize.find(({ size }) => size >= wanted) ?? bySize.at(-1)
  if (!image) return new Uint8Array()
  const { size, rgba } = image
  const maskRow = Math.ceil(size / 32) * 4
  const icon = Buffer.alloc(HEADER_BYTES + size * size * 4 + maskRow * size)
  icon.writeUInt32LE(HEADER_BYTES, 0)
  icon.writeInt32LE(size, 4)
  // Picture and mask together.
  icon.writeInt32LE(size * 2, 8)
  icon.writeUInt16LE(1, 12)
  icon.writeUInt16LE(32, 14)
  for (let row = 0; row < size; row++)
    for (let column = 0; column < size; column++) {
      const from = (row * size + column) * 4
      const to = HEADER_BYTES + ((size - 1 - row) * size + column) * 4
      const [red = 0, green = 0, blue = 0, alpha = 0] = rgba.subarray(from, from + 4)
      icon.set([blue, green, red, alpha], to)
    }
  return icon
}
