import { TextBuilder } from './html/TextBuilder.ts'
import { collapsed, onOneLine } from './html/whiteSpace.ts'

/**
 * Puts the text of a block together. White space just inside a pair of marks is left out. A pair around nothing else is
 * left out itself, and its white space stays. Both show only later, so marks and white space wait for the next word. A
 * pair ends with its block; one that has nothing to mark yet waits for the next block.
 */
export class InlineText {
  readonly #written = new TextBuilder()
  /** Nothing, one blank or line breaks. */
  #space = ''
  /** The same in front of the marks that wait. */
  #spaceBefore = ''
  /** The pairs of marks around the place that is written, from the outermost. */
  readonly #marks: (readonly [opening: string, closing: string])[] = []
  /** So many of them ended with an earlier block, and so many don't wait any more. */
  #ended = 0
  #opened = 0

  /** Takes text of the page, in which a line break is a blank. */
  add(text: string): void {
    const line = UNTIDY.test(text) ? collapsed(text).replace(BLANK_BEFORE_POINT, '$1') : text
    const begin = line.startsWith(' ') ? 1 : 0
    const end = line.length > 1 && line.endsWith(' ') ? line.length - 1 : line.length
    if (begin) this.addSpace()
    if (begin === end) return
    this.#addWords(line.slice(begin, end))
    if (end < line.length) this.addSpace()
  }

  /** Takes text that stands apart from its neighbours. */
  addApart(text: string): void {
    this.addSpace()
    this.#addWords(onOneLine(text))
    this.addSpace()
  }

  addSpace(): void {
    this.#space ||= ' '
  }

  addLineBreak(): void {
    this.#space = this.#space === ' ' ? '\n' : `${this.#space}\n`
  }

  /** Puts marks around what is added until `closeMark`. Without marks only the white space at its ends is left out. */
  openMark(opening: string, closing: string): void {
    if (!this.#isMarkWaiting) this.#spaceBefore = this.#space
    this.#marks.push([opening, closing])
  }

  closeMark(): void {
    const [, closing = ''] = this.#marks.pop() ?? []
    const index = this.#marks.length
    if (index >= this.#ended && index < this.#opened) {
      this.#written.add(closing)
      this.#space = closing && ' '
    }
    this.#ended = Math.min(this.#ended, index)
    this.#opened = Math.min(this.#opened, index)
  }

  /** Ends the block and gives its text. */
  take(): string {
    for (let mark = this.#opened - 1; mark >= this.#ended; mark--) {
      this.#written.add(this.#marks[mark]?.[1] ?? '')
    }
    this.#ended = this.#opened
    this.#space = ''
    this.#spaceBefore = ''
    return this.#written.isEmpty ? '' : this.#written.take()
  }

  get #isMarkWaiting(): boolean {
    return this.#opened < this.#marks.length
  }

  #addWords(words: string): void {
    let openings = ''
    if (this.#isMarkWaiting) {
      this.#space = this.#spaceBefore
      for (const [opening] of this.#marks.slice(this.#opened)) openings += opening
      this.#opened = this.#marks.length
      if (openings) this.#space ||= ' '
    } else if (this.#space === ' ' && POINT.test(words)) {
      this.#space = ''
    }
    if (this.#space && !this.#written.isEmpty) this.#written.add(this.#space)
    if (openings) this.#written.add(openings)
    this.#written.add(words)
    this.#space = ''
  }
}

/** Most texts need no tidying, and one search tells. */
const UNTIDY = /\s\s|[^\S ]| [.,;:!?)]/
const BLANK_BEFORE_POINT = / ([.,;:!?)])/g
const POINT = /^[.,;:!?)]/
