import { setImmediate } from 'node:timers/promises'
import { withoutPasswordColumns } from './passwordColumns.ts'
import { LONGEST_SECRET, safeParts } from './safeParts.ts'
import { ANY_HINT, PATTERNS_FOR, REDACTED, type Reader } from './secretPatterns.ts'
import { SPELLED, spellingsOf, withoutBasic } from './secretSpellings.ts'

export { REDACTED, type Reader }

const MIN_REGISTERED_LENGTH = 6

/** Replaces secrets in texts: the values that were registered, and whatever has the shape of a secret. */
export class Redactor {
  /** Longest first, so that a value which contains another one vanishes whole. */
  #values: readonly string[] = []
  readonly #spellings = new Map<string, RegExp | undefined>()

  /** Shorter values than six characters are ignored: they would blank common words. */
  register(value: string): void {
    if (value.length < MIN_REGISTERED_LENGTH || this.#values.includes(value)) return
    this.#values = [...this.#values, value].sort((a, b) => b.length - a.length)
    this.#spellings.set(value, spellingsOf(value))
  }

  unregister(value: string): void {
    this.#values = this.#values.filter(each => each !== value)
    this.#spellings.delete(value)
  }

  /** For plain text. JSON text may come out broken: give the value to `redactValue` instead. */
  redact(text: string, reader: Reader = 'anyone'): string {
    return this.#withoutShaped(this.#withoutKnown(text, reader), reader)
  }

  #withoutShaped(text: string, reader: Reader): string {
    if (!ANY_HINT.test(text)) return text
    return PATTERNS_FOR[reader].reduce((redacted, { redact }) => redact(redacted), text)
  }

  /** The same for a text that may be long: everything else goes on meanwhile. */
  async redactLong(text: string, reader: Reader = 'anyone'): Promise<string> {
    let redacted = ''
    for (const part of safeParts(this.#withoutKnown(text, reader))) {
      redacted += this.#withoutShaped(part, reader)
      if (part.length < text.length) await setImmediate()
    }
    return redacted
  }

  /** What only the whole text tells. */
  #withoutKnown(text: string, reader: Reader): string {
    const known = this.#withoutRegistered(text)
    return reader === 'decider' ? known : withoutPasswordColumns(known, REDACTED)
  }

  #withoutRegistered(text: string): string {
    const isSpelled = SPELLED.test(text)
    let redacted = text
    for (const value of this.#values) {
      if (redacted.includes(value)) redacted = redacted.replaceAll(value, REDACTED)
      const spellings = isSpelled && this.#spellings.get(value)
      if (spellings) redacted = redacted.replace(spellings, REDACTED)
    }
    return this.#values.length > 0 ? withoutBasic(redacted, this.#values, REDACTED) : redacted
  }

  /** What people see of a long text. Its secrets go before the cut: half of one is no longer recognised. */
  beginningOf(text: string, max: number, more = '', reader: Reader = 'anyone'): string {
    const clean = this.#atLeast(max, text.length, reader, size => text.slice(0, size))
    if (clean.length <= max) return clean
    const shown = clean.slice(0, max)
    return (reader === 'decider' ? this.#withoutHalfSecret(shown, clean) : shown) + more
  }

  /** The same for the end of a text. */
  endOf(text: string, max: number, reader: Reader = 'anyone'): string {
    // The heading of a table stands before.
    const known = reader === 'decider' ? text : withoutPasswordColumns(text, REDACTED)
    return this.#atLeast(max, known.length, reader, size => known.slice(known.length - size)).slice(-max)
  }

  /** Nobody waits for what is cut off anyway: only as much is redacted as is needed, and no secret lies at its edge. */
  #atLeast(max: number, length: number, reader: Reader, part: (size: number) => string): string {
    for (let size = 2 * (max + LONGEST_SECRET); size < length; size *= 2) {
      const clean = this.redact(part(size), reader)
      if (clean.length >= max + LONGEST_SECRET) return clean
    }
    return this.redact(part(length), reader)
  }

  /** Others may read it later. */
  #withoutHalfSecret(shown: string, text: string): string {
    const start = Math.max(shown.lastIndexOf(' '), shown.lastIndexOf('\n')) + 1
    const [word = ''] = /^\S*/.exec(text.slice(start)) ?? []
    return this.redact(word) === word ? shown : shown.slice(0, start)
  }

  /**
   * A copy of a JSON value in which every text is redacted. A text under a key such as "password" is replaced whole,
   * but not for who decides. A record keeps its type.
   */
  redactValue<T>(value: T, reader?: Reader): T
  redactValue(value: unknown, reader: Reader = 'anyone'): unknown {
    if (typeof value === 'string') return this.redact(value, reader)
    if (typeof value !== 'object' || value === null) return value
    if (Array.isArray(value)) return value.map(item => this.redactValue(item, reader))
    const isHidden = (key: string) => reader !== 'decider' && SECRET_KEY.test(key)
    const copy: Record<string, unknown> = { ...value }
    for (const [key, member] of Object.entries(copy)) {
      const hidden = typeof member === 'string' && member && isHidden(key)
      copy[key] = hidden ? REDACTED : this.redactValue(member, reader)
    }
    return copy
  }
}

/** Serves every service, so that a secret registered by one is hidden by all. */
export const defaultRedactor = new Redactor()

const SECRET_KEY = /(?:(?:api|access|private|secret)[_-]?key|secret|token|password|passwd|authorization)$/i
