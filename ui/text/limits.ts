export const REQUEST_LIMIT = 8000

/** For a field that is full: browsers cut what is pasted into it without a word. */
export function fullNote(text: string, limit: number): string | null {
  if (text.length < limit) return null
  const most = limit.toLocaleString('en-US')
  return `No more than ${most} characters fit here. Save a longer text as a file and name that file instead.`
}
