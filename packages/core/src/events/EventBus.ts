import { Listeners } from '@velmora/ground'
import type { EngineEvent } from '../types/events.ts'

/** Carries the engine's events to everybody who follows it, synchronously and in order of subscription. */
export class EventBus {
  readonly #listeners = new Listeners<[event: EngineEvent]>()

  subscribe(listener: (event: EngineEvent) => void): () => void {
    return this.#listeners.add(listener)
  }

  emit(event: EngineEvent): void {
    this.#listeners.notify(event)
  }
}
