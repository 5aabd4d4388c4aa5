/**
 * What a field is left with once a text of it was sent: whatever was written meanwhile. Sending can take seconds, and
 * who writes on doesn't wait for it.
 */
export function afterSent(now: string, sent: string): string {
  return now.startsWith(sent) ? now.slice(sent.length) : now
}
