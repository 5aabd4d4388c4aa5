const PIECES_AT_ONCE = 1_000

/** Puts a text together from any number of small pieces. Kept until the end, they would take far more memory than it. */
export class TextBuilder {
  #text = ''
  #pieces: string[] = []

  add(piece: string): void {
    if (this.#pieces.push(piece) < PIECES_AT_ONCE) return
    this.#text += this.#pieces.join('')
    this.#pieces = []
  }

  get text(): string {
    return this.#text + this.#pieces.join('')
  }
}
