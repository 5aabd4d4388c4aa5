const PIECES_AT_ONCE = 1_000

/** Puts a text together from any number of small pieces. Kept until the end, they would take far more memory than it. */
export class TextBuilder {
  #text = ''
  #pieces: string[] = []

  add(piece: string): void {
    if (this.#pieces.length === PIECES_AT_ONCE) {
      this.#text = this.text
      this.#pieces = []
    }
    this.#pieces.push(piece)
  }

  get isEmpty(): boolean {
    return !this.#pieces.length
  }

  get text(): string {
    const [first = ''] = this.#pieces
    return this.#text + (this.#pieces.length > 1 ? this.#pieces.join('') : first)
  }

  /** Gives the text and begins anew. */
  take(): string {
    const { text } = this
    this.#text = ''
    if (!this.isEmpty) this.#pieces = []
    return text
  }
}
