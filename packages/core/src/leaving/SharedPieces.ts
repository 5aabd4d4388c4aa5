/** Texts are looked up by so many letters at once, which are noted at every fourth place: each piece of eleven is found. */
const KEY = 8
const STEP = 4
/** Shorter pieces are words that any two texts have in common. */
const SHORTEST = 12
/** Where a few letters stand everywhere, a piece is found by others of its letters. */
const MOST_PLACES = 12

interface Piece {
  readonly from: number
  readonly to: number
}

/** Of each place that is noted: its letters as a number, the text, where in it, and the next place of the same list. */
const [LETTERS, TEXT, AT, NEXT, SIZE] = [0, 1, 2, 3, 4]

/**
 * Finds what a text has in common with many others. That takes time in proportion to the text alone: the others may be
 * many megabytes.
 */
export class SharedPieces<Source> {
  readonly #texts: string[] = []
  readonly #sources: (Source | undefined)[] = []
  #places = new Int32Array(SIZE * 1024)
  /** The first place of each list. */
  #lists = new Int32Array(1024).fill(-1)
  #end = 0

  /** Takes a text of letters alone. What stands in one without a source belongs to everybody. */
  add(letters: string, source?: Source): void {
    const text = this.#texts.push(letters) - 1
    this.#sources.push(source)
    for (let at = 0; at + KEY <= letters.length; at += STEP) {
      if (this.#end === this.#places.length) this.#grow()
      this.#places[this.#end + LETTERS] = numberOf(letters, at)
      this.#places[this.#end + TEXT] = text
      this.#places[this.#end + AT] = at
      this.#list(this.#end)
      this.#end += SIZE
    }
  }

  /** The pieces of `letters` that stand in texts of each source, as long as they get. */
  in(letters: string): ReadonlyMap<Source, readonly string[]> {
    const found = this.#find(letters)
    const free = found.get(undefined) ?? []
    const own = new Map<Source, readonly string[]>()
    for (const [source, pieces] of found) {
      const left = pieces
        .flatMap(piece => without(piece, free))
        .map(({ from, to }) => letters.slice(from, to))
      if (source !== undefined && left.length > 0) own.set(source, left)
    }
    return own
  }

  #find(letters: string): ReadonlyMap<Source | undefined, readonly Piece[]> {
    const found = new Map<Source | undefined, Piece[]>()
    const places = this.#places
    for (let at = 0; at + KEY <= letters.length; at++) {
      const number = numberOf(letters, at)
      let place = this.#lists[listOf(number, this.#lists)] ?? -1
      for (let seen = 0; place >= 0 && seen < MOST_PLACES; place = places[place + NEXT] ?? -1) {
        if (places[place + LETTERS] !== number) continue
        seen++
        const text = places[place + TEXT] ?? 0
        const source = this.#sources[text]
        const pieces = found.get(source)
        const least = pieces?.at(-1)?.to ?? 0
        if (at < least) continue
        const piece = pieceAt(letters, at, this.#texts[text] ?? '', places[place + AT] ?? 0, least)
        if (piece && pieces) pieces.push(piece)
        else if (piece) found.set(source, [piece])
      }
    }
    return found
  }

  #list(place: number): void {
    const list = listOf(this.#places[place + LETTERS] ?? 0, this.#lists)
    this.#places[place + NEXT] = this.#lists[list] ?? -1
    this.#lists[list] = place
  }

  #grow(): void {
    const places = new Int32Array(2 * this.#places.length)
    places.set(this.#places)
    this.#places = places
    this.#lists = new Int32Array(2 * this.#lists.length).fill(-1)
    for (let place = 0; place < this.#end; place += SIZE) this.#list(place)
  }
}

function numberOf(letters: string, from: number): number {
  let number = 0
  for (let at = from; at < from + KEY; at++) number = Math.imul(number ^ letters.charCodeAt(at), 0x01000193)
  return number
}

function listOf(number: number, lists: Int32Array): number {
  return (number ^ (number >>> 15)) & (lists.length - 1)
}

function pieceAt(letters: string, at: number, text: string, there: number, least: number): Piece | undefined {
  let to = at
  while (to < letters.length && letters.charCodeAt(to) === text.charCodeAt(there + to - at)) to++
  let from = at
  while (from > least && letters.charCodeAt(from - 1) === text.charCodeAt(there + from - 1 - at)) from--
  // Of Chinese or Japanese, fewer signs say as much.
  const isLong = to - from >= SHORTEST || (to - from >= KEY && letters.charCodeAt(at) >= 0x2e80)
  return isLong ? { from, to } : undefined
}

/** What is left of a piece beside others, where that still says something. */
function without({ from, to }: Piece, others: readonly Piece[]): readonly Piece[] {
  const left: Piece[] = []
  let start = from
  for (const other of others) {
    if (other.to <= start || other.from >= to) continue
    left.push({ from: start, to: other.from })
    start = other.to
  }
  return [...left, { from: start, to }].filter(piece => piece.to - piece.from >= KEY)
}
