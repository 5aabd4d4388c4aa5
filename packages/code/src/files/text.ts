import { type TextForm, textOfFile } from '@velmora/ground'

/** The largest file that is read or searched, in bytes. */
export const MAX_READ = 2 * 1024 * 1024
const PROBE = 8_000

/** Texts hold no zero bytes, and most other files have one near their beginning. */
export function isBinary(content: Buffer): boolean {
  return content.subarray(0, PROBE).includes(0)
}

/** Nothing for what holds no text. */
export function textIn(
  bytes: Buffer | null | undefined,
): { readonly text: string; readonly form: TextForm } | undefined {
  if (!bytes) return undefined
  const found = textOfFile(bytes)
  const isText = found.form.charset === 'utf-16le' ? !found.text.includes('\0') : !isBinary(bytes)
  return isText ? found : undefined
}
