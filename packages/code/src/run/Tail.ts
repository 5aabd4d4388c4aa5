/** The end of a text that grows without end. */
export class Tail {
  readonly #length: number
  #text = ''

  constructor(length: number) {
    this.#length = length
  }

  get text(): string {
    return this.#text.slice(-this.#length)
  }

  add(piece: string): void {
    this.#text += piece
    // Cutting at every piece would copy the whole text each time.
    if (this.#text.length > 2 * this.#length) this.#text = this.text
  }

  /** Gives the text and begins anew. */
  take(): string {
    const { text } = this
    this.#text = ''
    return text
  }
}
