import { hiddenIn, seenLines } from '@velmora/core'
import { defaultRedactor, REDACTED } from '@velmora/ground'

export interface NumberedLine {
  readonly number: number
  readonly text: string
}

/**
 * Keeps secrets from models: each stands behind a mark of its own, such as "[REDACTED-1]", which a model copies like any
 * other text. In what it writes for the user and their files, the secret is back.
 */
export class HiddenSecrets {
  readonly #marks = new Map<string, string>()
  readonly #secrets = new Map<string, string>()

  hide(text: string): string {
    return this.hiddenLines(text)
      .map(line => line.text)
      .join('\n')
  }

  /** The same by line, for whoever shows a part of the text: a key of several lines is hidden in its first one. */
  hiddenLines(text: string): readonly NumberedLine[] {
    const redacted = redact(text)
    const { kept, seen } =
      redacted === text ? { kept: text.split('\n'), seen: [] } : seenLines(text, redacted, redact)
    let next = 1
    return kept.flatMap((line, at) => {
      const hidden = this.#hideIn(line, seen[at] ?? line)
      const lines = line.split('\n')
      const first = next
      next += lines.length
      return (hidden === line ? lines : [hidden]).map((text, index) => ({ number: first + index, text }))
    })
  }

  reveal(text: string): string {
    return text.replace(MARK, mark => this.#secrets.get(mark) ?? mark)
  }

  /** The same for a text that comes in pieces, of which one may end within a mark. */
  revealing(tell: (piece: string) => void): {
    readonly take: (piece: string) => void
    readonly end: () => void
  } {
    let left = ''
    const take = (piece: string) => {
      const text = left + piece
      left = BEGUN_MARK.exec(text)?.[0] ?? ''
      const whole = text.slice(0, text.length - left.length)
      if (whole) tell(this.reveal(whole))
    }
    const end = () => {
      if (left) tell(left)
      left = ''
    }
    return { take, end }
  }

  #hideIn(line: string, seen: string): string {
    if (!seen.includes(REDACTED)) return line
    const secrets = hiddenIn(line, seen)?.values()
    if (!secrets) return seen
    const end = line.endsWith('\r') ? '\r' : ''
    return seen.replaceAll(REDACTED, () => this.#markOf(secrets.next().value ?? '')) + end
  }

  #markOf(secret: string): string {
    // A model has copied it.
    if (secret === REDACTED || this.#secrets.has(secret)) return secret
    const mark = this.#marks.get(secret) ?? `[REDACTED-${this.#marks.size + 1}]`
    this.#marks.set(secret, mark)
    this.#secrets.set(mark, secret)
    return mark
  }
}

/** For all conversations, so that one secret has the same mark in each. */
export const hiddenSecrets = new HiddenSecrets()

const MARK = /\[REDACTED-\d+\]/g
const BEGUN_MARK = /\[(?:R(?:E(?:D(?:A(?:C(?:T(?:E(?:D(?:-\d*)?)?)?)?)?)?)?)?)?$/

function redact(text: string): string {
  return defaultRedactor.redact(text, 'model')
}
