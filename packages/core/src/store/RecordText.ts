interface Place {
  start: number
  end: number
}

/**
 * The JSON text of a long record, encoded as it is stored. A change writes only the changed members anew; the others
 * keep their bytes and, as long as nothing before them grew or shrank, their place.
 */
export class RecordText {
  readonly #places = new Map<string, Place>()
  #bytes: Buffer
  #length: number

  constructor(record: object) {
    this.#bytes = Buffer.from('{}')
    this.#length = 2
    this.set(record)
  }

  /** Good until the next change. */
  get bytes(): Uint8Array {
    return this.#bytes.subarray(0, this.#length)
  }

  /** What it takes up in memory, with the space to grow. */
  get room(): number {
    return this.#bytes.length
  }

  /** Lays JSON values over the members of the same names. */
  set(members: object): void {
    for (const [name, value] of Object.entries(members)) {
      const text = JSON.stringify(value)
      const place = this.#places.get(name) ?? this.#add(name)
      this.#resize(place, Buffer.byteLength(text))
      this.#bytes.write(text, place.start)
    }
  }

  /** An empty place for the value of a new last member. */
  #add(name: string): Place {
    const end = this.#length - 1
    const before = { start: end, end }
    const key = `${this.#places.size > 0 ? ',' : ''}${JSON.stringify(name)}:`
    this.#resize(before, Buffer.byteLength(key))
    this.#bytes.write(key, end)
    const place = { start: before.end, end: before.end }
    this.#places.set(name, place)
    return place
  }

  /** Moves everything behind this place. */
  #resize(place: Place, size: number): void {
    const { end } = place
    const growth = place.start + size - end
    if (growth === 0) return
    const length = this.#length + growth
    if (length > this.#bytes.length) {
      const larger = Buffer.alloc(length * 2)
      this.#bytes.copy(larger)
      this.#bytes = larger
    }
    this.#bytes.copyWithin(end + growth, end, this.#length)
    this.#length = length
    for (const other of this.#places.values()) {
      if (other === place || other.start < end) continue
      other.start += growth
      other.end += growth
    }
    place.end += growth
  }
}
