/**
 * For a field that is full: browsers cut what is pasted into it without a word. Who reads the text may not be able to
 * open a file instead.
 */
export function fullNote(text: string, limit: number, { readsFiles = true } = {}): string | null {
  if (text.length < limit) return null
  const most = `No more than ${limit.toLocaleString('en-US')} characters fit here.`
  return readsFiles ? `${most} Save a longer text as a file and name that file instead.` : most
}
