/** Makes every run of white space one blank. */
export function collapsed(text: string): string {
  // A single blank is as it should be: finding those too takes several times as long.
  return text.replace(/\s{2,}|[^\S ]/g, ' ')
}

export function onOneLine(text: string): string {
  return collapsed(text).trim()
}
