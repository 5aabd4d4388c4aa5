interface Entry<T> {
  readonly value: T
  readonly size: number
}

/**
 * Values that were used lately, up to a total size. They live in two generations: when the young one is full it
 * becomes the old one, and what nobody asked for since then is forgotten.
 */
export class RecentValues<T> {
  readonly #generationSize: number
  #young = new Map<string, Entry<T>>()
  #youngSize = 0
  #old = new Map<string, Entry<T>>()

  constructor(totalSize: number) {
    this.#generationSize = totalSize / 2
  }

  get(key: string): T | undefined {
    const young = this.#young.get(key)
    if (young) return young.value
    const old = this.#old.get(key)
    if (old) this.set(key, old.value, old.size)
    return old?.value
  }

  set(key: string, value: T, size: number): void {
    if (this.#youngSize > this.#generationSize) {
      this.#old = this.#young
      this.#young = new Map()
      this.#youngSize = 0
    }
    this.#youngSize += size - (this.#young.get(key)?.size ?? 0)
    this.#young.set(key, { value, size })
  }

  delete(key: string): void {
    this.#youngSize -= this.#young.get(key)?.size ?? 0
    this.#young.delete(key)
    this.#old.delete(key)
  }

  clear(): void {
    this.#young.clear()
    this.#youngSize = 0
    this.#old.clear()
  }
}
