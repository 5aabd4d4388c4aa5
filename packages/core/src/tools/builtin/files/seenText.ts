import { defaultRedactor, REDACTED } from '@velmora/ground'

/** The lines of a text, and the same lines as the model reads them. */
export interface SeenText {
  readonly kept: readonly string[]
  readonly seen: readonly string[]
}

export async function asSeen(text: string): Promise<SeenText> {
  return seenLines(text, await defaultRedactor.redactLong(text, 'model'), seenLine)
}

export function seenLine(line: string): string {
  return defaultRedactor.redact(line, 'model')
}

/** Takes the text as the model reads it: one by one, its lines would take ten times as long. */
export function seenLines(text: string, redacted: string, redact: (text: string) => string): SeenText {
  const kept = wholeLines(text)
  const together = redacted.split('\n')
  return { kept, seen: (together.length === kept.length ? together : kept.map(redact)).map(withoutReturn) }
}

/** What the model doesn't see of a line; nothing where that can't be told. */
export function hiddenIn(line: string, seen: string): readonly string[] | undefined {
  const around = seen.split(REDACTED).map(part => part.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'))
  return new RegExp(`^${around.join('([^]+?)')}\r?$`).exec(line)?.slice(1)
}

export function withoutReturn(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line
}

/** The lines of a text, but a private key in one piece: it is hidden behind one mark. */
function wholeLines(text: string): string[] {
  const whole: string[] = []
  let key: string[] | undefined
  for (const line of text.split('\n')) {
    if (key) key.push(line)
    else if (KEY_BEGIN.test(line) && !KEY_END.test(line)) key = [line]
    else whole.push(line)
    if (key && KEY_END.test(line)) {
      whole.push(key.join('\n'))
      key = undefined
    }
  }
  return key ? [...whole, ...key] : whole
}

const KEY_BEGIN = /-----BEGIN [A-Z0-9 ]*PRIVATE KEY-----/
const KEY_END = /-----END [A-Z0-9 ]*PRIVATE KEY-----/
