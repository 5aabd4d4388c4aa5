import type { Agent, LocalEndpoint, ModelProvider } from '@velmora/core'
import { AnthropicProvider, OpenAICompatibleProvider } from '@velmora/inference'
import type { AiSource } from '../../shared/bridge/index.ts'

/** Where models can be had now. Asked anew at every run of a task. */
export interface ModelAccess {
  source(): AiSource
  /** The model on this computer that is loaded for the agent, if one is. */
  localEndpoint(): LocalEndpoint | undefined
  /** What tasks wait for while that model is on its way. */
  localArrival(): string | undefined
  /** What keeps that model from running although it is wanted, and what to do about it. */
  localTrouble(): string | undefined
}

interface Options {
  /** Asked at every use, so that a key counts as soon as it is stored. */
  readonly anthropicKey: () => string | undefined
  /** Why a key that was saved can't be read now. */
  readonly keyTrouble?: () => string | undefined
  /** Answers for every agent, in development builds only. */
  readonly testModel?: ModelProvider | undefined
}

/** Decides which model runs an agent. */
export class ModelChoice {
  readonly #options: Options
  readonly #onOwnKey = new Map<string, ModelProvider>()
  readonly #local = new OpenAICompatibleProvider({
    endpoint: () => this.#access?.localEndpoint(),
    coming: () => this.#access?.localArrival(),
    trouble: () => this.#access?.localTrouble(),
    notReady:
      'No model is running on this computer. Start one in Models, or use your own Anthropic key (Settings → Account and AI).',
  })
  #access: ModelAccess | undefined

  constructor(options: Options) {
    this.#options = options
  }

  setAccess(access: ModelAccess): void {
    this.#access = access
  }

  modelFor({ model: { model } }: Agent): ModelProvider {
    const { testModel, anthropicKey, keyTrouble } = this.#options
    if (testModel) return testModel
    if (this.#access?.source() !== 'byok') return this.#local
    const known = this.#onOwnKey.get(model)
    if (known) return known
    const provider = new AnthropicProvider({ apiKey: anthropicKey, keyTrouble, model })
    this.#onOwnKey.set(model, provider)
    return provider
  }
}
