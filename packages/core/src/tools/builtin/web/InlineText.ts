import { TextBuilder } from './html/TextBuilder.ts'
import { collapsed } from './html/whiteSpace.ts'

/**
 * Puts the text inside a block together. White space just inside a pair of marks is left out, and so is a pair around
 * nothing. Both show only later, so marks and white space wait for the next word.
 */
export class InlineText {
  readonly #written = new TextBuilder()
  /** Nothing, one blank or line breaks. */
  #space = ''
  #marks: string[] = []
  #links = 0

  get text(): string {
    return this.#written.text
  }

  /** Takes text of the page, in which a line break is a blank. */
  add(text: string): void {
    const line = collapsed(text)
    const words = line.trim()
    if (line.startsWith(' ')) this.#addSpace(' ')
    if (!words) return
    this.#addWords(words)
    if (line.endsWith(' ')) this.#addSpace(' ')
  }

  /** Takes text that stands apart from its neighbours. */
  addApart(text: string): void {
    this.#addSpace(' ')
    this.#addWords(text)
    this.#addSpace(' ')
  }

  addLineBreak(): void {
    this.#addSpace('\n')
  }

  /** Puts marks around what `write` adds. Without marks only the white space at its ends is left out. */
  mark(opening: string, closing: string, write: () => void): void {
    this.#marks.push(opening)
    write()
    // A word takes the waiting marks with it, so one that still waits has nothing to mark.
    if (this.#marks.pop() !== undefined) return
    this.#written.add(closing)
    this.#space = closing && ' '
  }

  /** A link, whose text has no line breaks. Without an address it is text. */
  link(address: string | undefined, write: () => void): void {
    this.#links++
    if (address) this.mark('[', `](${address})`, write)
    else this.mark('', '', write)
    this.#links--
  }

  #addSpace(space: ' ' | '\n'): void {
    if (this.#marks.length) return
    if (space === ' ' || this.#links) this.#space ||= ' '
    else this.#space = this.#space === ' ' ? '\n' : `${this.#space}\n`
  }

  #addWords(words: string): void {
    const [first] = this.#marks
    if (this.#space || first) this.#written.add(this.#space || ' ')
    this.#space = ''
    if (first !== undefined) {
      this.#written.add(this.#marks.join(''))
      this.#marks = []
    }
    this.#written.add(this.#links ? collapsed(words) : words)
  }
}
