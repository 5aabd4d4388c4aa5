import { charsetOfPart, decodeText, type TextForm, textOfFile } from '@velmora/ground'

/** The largest file that is read or searched, in bytes. */
export const MAX_READ = 2 * 1024 * 1024
const PROBE = 8_000

/** Nothing for what holds no text. */
export function textIn(bytes: Buffer): string | undefined {
  return isText(bytes) ? decodeText(bytes, charsetOfPart(bytes, bytes)) : undefined
}

/** The text as people edit it, and how it stands in its file. */
export function editableText(
  bytes: Buffer | null | undefined,
): { readonly text: string; readonly form: TextForm } | undefined {
  return bytes && isText(bytes) ? textOfFile(bytes) : undefined
}

/** Texts hold no zero bytes, but for those of Windows, and most other files have one near their beginning. */
function isText(bytes: Buffer): boolean {
  const start = bytes.subarray(0, PROBE)
  return (
    !start.includes(0) ||
    (charsetOfPart(start, start) === 'utf-16le' && !start.toString('utf16le').includes('\0'))
  )
}
