import type { LocalModelEndpoint } from '../service/localEndpoints.ts'
import { keyOf } from '../store/InstalledModel.ts'
import type { ModelSpeed } from '../types/index.ts'
import { countersOf } from './countersOf.ts'
import { rounded } from './rounded.ts'

interface Reading {
  readonly speed: ModelSpeed
  readonly tokens: number
  readonly at: number
}

/** How fast the running models are, from what their servers count. */
export class ModelSpeeds {
  readonly #readings = new Map<string, Reading>()

  list(): readonly ModelSpeed[] {
    return [...this.#readings.values()].map(({ speed }) => speed)
  }

  /** Gives the tokens per second of all together; null when none runs. */
  async readModels(endpoints: readonly LocalModelEndpoint[]): Promise<number | null> {
    const rates = await Promise.all(endpoints.map(model => this.#readModel(model)))
    const running = new Set(endpoints.map(keyOf))
    for (const key of this.#readings.keys()) if (!running.has(key)) this.#readings.delete(key)
    return endpoints.length === 0 ? null : rounded(rates.reduce((sum, rate) => sum + rate, 0))
  }

  /** A server that doesn't answer keeps what it said last. */
  async #readModel(model: LocalModelEndpoint): Promise<number> {
    const counters = await countersOf(model.endpoint)
    if (!counters) return 0
    const { modelId, variantId, name, primary } = model
    const { predicted = 0, predictedSeconds = 0, prompt = 0, promptSeconds = 0, requests = 0 } = counters
    const at = Date.now()
    const before = this.#readings.get(keyOf(model))
    // Counters that went back belong to a new server.
    const tokens = before ? predicted - before.tokens : 0
    const seconds = before ? (at - before.at) / 1000 : 0
    const nowTps = tokens > 0 && seconds > 0 ? tokens / seconds : null
    const speed: ModelSpeed = {
      modelId,
      variantId,
      name,
      primary,
      nowTps,
      genTps: predictedSeconds > 0 ? predicted / predictedSeconds : (before?.speed.genTps ?? null),
      promptTps: promptSeconds > 0 ? prompt / promptSeconds : (before?.speed.promptTps ?? null),
      tokensTotal: predicted,
      busy: requests > 0,
    }
    this.#readings.set(keyOf(model), { speed, tokens: predicted, at })
    return nowTps ?? 0
  }
}
