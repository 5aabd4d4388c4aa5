/** Deeply nested data becomes thousands of times longer when it's indented. */
const MAX_INDENTATION = 16 * 1024 * 1024

/** An integer outside a fraction, long enough that reading it may change its last digits. */
const LONG_INTEGER = /(?:^|[[:,\s])(-?\d{16,})(?![\d.e])/gi

/**
 * Indents JSON text. Text that isn't JSON stays as it is, and so does text that would become far too long or lose
 * digits of its numbers.
 */
export function prettyJson(text: string): string {
  if (indentationOf(text) > MAX_INDENTATION || losesDigits(text)) return text
  try {
    return JSON.stringify(JSON.parse(text), null, 2)
  } catch {
    return text
  }
}

function losesDigits(text: string): boolean {
  for (const [, integer] of text.matchAll(LONG_INTEGER)) {
    if (!Number.isSafeInteger(Number(integer))) return true
  }
  return false
}

/** How many blanks it takes to indent JSON text. */
function indentationOf(text: string): number {
  let blanks = 0
  let depth = 0
  let isQuoted = false
  for (let at = 0; at < text.length; at++) {
    const character = text[at]
    if (character === '\\') at++
    else if (character === '"') isQuoted = !isQuoted
    if (isQuoted) continue
    if (character === '[' || character === '{') depth++
    else if (character === ']' || character === '}') depth--
    else if (character !== ',') continue
    blanks += 2 * depth
  }
  return blanks
}
