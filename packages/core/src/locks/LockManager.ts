import { Listeners } from '@velmora/ground'

export interface LockHolder {
  readonly resource: string
  readonly ownerTaskId: string
  /** Milliseconds of the lock manager's clock, like `lastUsedAt`. */
  readonly acquiredAt: number
  readonly lastUsedAt: number
}

export type LockResult =
  { readonly ok: true } | { readonly ok: false; readonly heldBy: string; readonly resource: string }

/** Grants named resources to one task at a time. Nothing waits here: a refused task asks again later. */
export class LockManager {
  readonly #now: () => number
  /** In order of acquisition. */
  readonly #held = new Map<string, LockHolder>()
  readonly #listeners = new Listeners<[resource: string, ownerTaskId: string | null]>()

  constructor(now: () => number = Date.now) {
    this.#now = now
  }

  /** All or none. A refusal names the first resource that another task holds. */
  tryAcquire(resources: readonly string[], taskId: string): LockResult {
    for (const resource of resources) {
      const heldBy = this.owner(resource)
      if (heldBy !== null && heldBy !== taskId) return { ok: false, heldBy, resource }
    }
    const now = this.#now()
    for (const resource of resources) {
      const holder = this.#held.get(resource)
      if (holder) {
        this.#held.set(resource, { ...holder, lastUsedAt: now })
      } else {
        this.#held.set(resource, { resource, ownerTaskId: taskId, acquiredAt: now, lastUsedAt: now })
        this.#listeners.notify(resource, taskId)
      }
    }
    return { ok: true }
  }

  /** Counts as use now, so that the resource is not taken back as idle. */
  touch(resource: string, taskId: string): void {
    const holder = this.#held.get(resource)
    if (holder?.ownerTaskId === taskId) this.#held.set(resource, { ...holder, lastUsedAt: this.#now() })
  }

  release(resource: string, taskId: string): boolean {
    if (this.owner(resource) !== taskId) return false
    this.#held.delete(resource)
    this.#listeners.notify(resource, null)
    return true
  }

  releaseAll(taskId: string): string[] {
    return this.heldBy(taskId).filter(resource => this.release(resource, taskId))
  }

  /** Frees what was not used for more than `idleMs`. */
  releaseIdle(idleMs: number): LockHolder[] {
    const now = this.#now()
    return [...this.#held.values()]
      .filter(holder => now - holder.lastUsedAt > idleMs)
      .filter(({ resource, ownerTaskId }) => this.release(resource, ownerTaskId))
  }

  owner(resource: string): string | null {
    return this.#held.get(resource)?.ownerTaskId ?? null
  }

  holder(resource: string): LockHolder | null {
    return this.#held.get(resource) ?? null
  }

  heldBy(taskId: string): string[] {
    return [...this.#held.values()]
      .filter(holder => holder.ownerTaskId === taskId)
      .map(holder => holder.resource)
  }

  /** The listener hears each grant of a free resource with its new owner, and each release with null. */
  onChange(listener: (resource: string, ownerTaskId: string | null) => void): () => void {
    return this.#listeners.add(listener)
  }
}
