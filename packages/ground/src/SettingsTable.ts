import type { Json } from './json.ts'

/** Where settings are kept; the engine's store is one. */
export interface SettingsTable {
  getSetting(key: string): Json | undefined
  setSetting(key: string, value: Json): void
}

/** One that lasts no longer than itself. */
export class PassingSettings implements SettingsTable {
  readonly #values = new Map<string, Json>()

  getSetting(key: string): Json | undefined {
    return this.#values.get(key)
  }

  setSetting(key: string, value: Json): void {
    this.#values.set(key, value)
  }
}
