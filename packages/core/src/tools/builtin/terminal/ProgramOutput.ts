import { StringDecoder } from 'node:string_decoder'
import type { Redactor } from '@velmora/ground'
import { abridge } from '../../resultText.ts'

/** Of each end. More than is ever shown, so that no secret was cut in two there. */
const KEPT_CHARS = 32_768
/** Programs begin with what they do, and end with what came of it. */
const SHARE_OF_BEGINNING = 30

/** What a program writes to one of its streams. Of a long text, the middle is dropped. */
export class ProgramOutput {
  readonly #decoder = new StringDecoder('utf8')
  #beginning = ''
  #end = ''
  #length = 0

  /** In characters, with what was dropped. */
  get length(): number {
    return this.#length
  }

  readonly add = (bytes: Buffer): void => {
    const text = this.#decoder.write(bytes)
    this.#length += text.length
    const room = KEPT_CHARS - this.#beginning.length
    this.#beginning += text.slice(0, room)
    this.#end += text.slice(room)
    // Cutting at every piece would copy the whole text each time.
    if (this.#end.length > 2 * KEPT_CHARS) this.#end = this.#end.slice(-KEPT_CHARS)
  }

  /** What the model reads of it, with a note of how much is missing in the middle. */
  shown(max: number, redactor: Redactor): string {
    const kept = this.#beginning + this.#end
    const isWhole = kept.length === this.#length
    const whole = isWhole ? redactor.redact(kept, 'model') : ''
    if (isWhole && whole.length <= max) return whole
    const [first, last] = isWhole ? [kept, kept] : [this.#beginning, this.#end]
    const ends = {
      head: (length: number) => redactor.beginningOf(first, length, '', 'model'),
      tail: (length: number) => redactor.endOf(last, length, 'model'),
    }
    return abridge(this.#length, max, ends, SHARE_OF_BEGINNING)
  }
}
