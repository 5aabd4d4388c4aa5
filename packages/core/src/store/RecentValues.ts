interface Entry<T> {
  readonly value: T
  readonly size: number
}

/** By kind, then by key: joining the two into one text would cost more than finding the value. */
type Generation<T> = Map<string, Map<string, Entry<T>>>

/**
 * Values that were used lately, up to a total size. They live in two generations: when the young one is full it
 * becomes the old one, and what nobody asked for since then is forgotten.
 */
export class RecentValues<T> {
  readonly #generationSize: number
  #young: Generation<T> = new Map()
  #youngSize = 0
  #old: Generation<T> = new Map()

  constructor(totalSize: number) {
    this.#generationSize = totalSize / 2
  }

  get(kind: string, key: string): T | undefined {
    const young = this.#young.get(kind)?.get(key)
    if (young) return young.value
    const old = this.#old.get(kind)?.get(key)
    if (old) this.set(kind, key, old.value, old.size)
    return old?.value
  }

  set(kind: string, key: string, value: T, size: number): void {
    if (this.#youngSize > this.#generationSize) {
      this.#old = this.#young
      this.#young = new Map()
      this.#youngSize = 0
    }
    let values = this.#young.get(kind)
    if (!values) {
      values = new Map()
      this.#young.set(kind, values)
    }
    this.#youngSize += size - (values.get(key)?.size ?? 0)
    values.set(key, { value, size })
  }

  delete(kind: string, key: string): void {
    const values = this.#young.get(kind)
    this.#youngSize -= values?.get(key)?.size ?? 0
    values?.delete(key)
    this.#old.get(kind)?.delete(key)
  }

  clear(): void {
    this.#young.clear()
    this.#youngSize = 0
    this.#old.clear()
  }
}
