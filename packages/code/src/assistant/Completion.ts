import { withoutThoughts } from '@velmora/core/types'
import { limitTime } from '@velmora/ground'
import { idOf, type LocalModels, type RunningModel } from '../models/CodeModels.ts'
import { infill } from '../models/infill.ts'
import type { SavedSettings } from '../SavedSettings.ts'
import { COMPLETION_CONTEXT } from '../types/index.ts'
import { tidyCompletion } from './tidyCompletion.ts'

const TIME_MS = 8_000

/** Proposes what comes next while the user types, from a model on this computer and only the newest time. */
export class Completion {
  readonly #ai: LocalModels
  readonly #settings: SavedSettings
  #current: AbortController | undefined

  constructor(ai: LocalModels, settings: SavedSettings) {
    this.#ai = ai
    this.#settings = settings
  }

  /** Nothing when there is no model, or when it failed or took too long. */
  async complete(prefix: string, suffix: string): Promise<string> {
    const model = this.#model()
    if (!model) return ''
    this.#current?.abort()
    const current = new AbortController()
    this.#current = current
    const { signal, release } = limitTime(current.signal, TIME_MS)
    const id = idOf(model)
    const canInfill = !this.#settings.now.noInfill.includes(id)
    try {
      const before = prefix.slice(-COMPLETION_CONTEXT.before)
      const after = suffix.slice(0, COMPLETION_CONTEXT.after)
      const { text, infillWorked } = await infill(model.endpoint, before, after, signal, canInfill)
      if (!infillWorked && canInfill)
        await this.#settings.change({ noInfill: [...new Set([...this.#settings.now.noInfill, id])] })
      return tidyCompletion(withoutThoughts(text, 'begun'), suffix)
    } catch {
      return ''
    } finally {
      release()
    }
  }

  /** The smallest one for code, else the main model. */
  #model(): RunningModel | undefined {
    const running = this.#ai.localEndpoints()
    if (running.length === 0) return undefined
    const { models } = this.#ai.status()
    const known = running.map(model => ({ model, about: models.find(({ id }) => id === model.modelId) }))
    const [smallest] = known
      .filter(({ about }) => about?.coding)
      .sort((a, b) => (a.about?.parameters ?? 0) - (b.about?.parameters ?? 0))
    return smallest?.model ?? running[0]
  }
}
