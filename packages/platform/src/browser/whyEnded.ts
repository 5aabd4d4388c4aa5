const LONGEST = 300

/** A browser that says this ends at once, whoever starts it so. */
export function isForbidden(line: string): boolean {
  return line.includes('remote debugging is disallowed by the system admin')
}

export const FORBIDDEN =
  "Your organisation doesn't let programs control this browser. Install another one, or ask your administrator."

/** What a browser that ends at once said last, for the user who gets to see no window; empty when it said nothing. */
export function whyEnded(program: string, said: readonly string[]): string {
  if (program.startsWith('/snap/') || said.some(line => line.includes('/snap/')))
    return 'From a snap it can’t reach hidden folders. Install Google Chrome or Microsoft Edge, then start Velmora again.'
  // Before the text stand the process, the time and the place in the browser's sources.
  const last = said.findLast(line => line.includes(':FATAL:')) ?? said.findLast(line => line.trim() !== '')
  const words = last?.replace(/^\[[^\]]*\]\s*/, '').trim() ?? ''
  return words && `It says: ${words.slice(0, LONGEST)}`
}
