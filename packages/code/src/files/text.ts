/** The largest file that is read or searched, in bytes. */
export const MAX_READ = 2 * 1024 * 1024
const PROBE = 8_000

/** Texts hold no zero bytes, and most other files have one near their beginning. */
export function isBinary(content: Buffer): boolean {
  return content.subarray(0, PROBE).includes(0)
}
