import { plural } from './format.ts'

/**
 * For a field that holds more than can be sent. Nothing that the user writes or pastes is ever cut: they shorten it
 * themselves. Who reads the text may not be able to open a file instead.
 */
export function tooLongNote(text: string, limit: number, { readsFiles = true } = {}): string | null {
  const over = text.trim().length - limit
  if (over <= 0) return null
  const most = `This text is ${plural(over, 'character')} too long: no more than ${limit.toLocaleString('en-US')} can be sent.`
  return readsFiles
    ? `${most} Shorten it, or save it as a file and name that file instead.`
    : `${most} Shorten it.`
}
