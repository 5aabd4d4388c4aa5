import { setTimeout } from 'node:timers/promises'
import { type LocalEndpoint, MODEL_PRICES, OFFERED_MODELS } from '@velmora/core/types'
import { Patience } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { AnthropicTarget, ModelTarget } from '@velmora/inference'
import type { CodeModelOption } from '../types/index.ts'

export interface ModelChoice {
  readonly modelId: string
  readonly variantId: string
}

export interface RunningModel extends ModelChoice {
  readonly endpoint: LocalEndpoint
}

type ServerState = 'stopped' | 'starting' | 'ready' | 'error'

/** What the code workspace needs of the models on this computer. */
export interface LocalModels {
  /** Those that are ready, the main model first. */
  localEndpoints(): readonly RunningModel[]
  status(): {
    /** The catalogue. */
    readonly models: readonly {
      readonly id: string
      readonly name: string
      readonly parameters: number
      readonly coding: boolean
      readonly uncensored: boolean
    }[]
    readonly installed: readonly (ModelChoice & { readonly sizeBytes: number })[]
    readonly server: {
      readonly state: ServerState
      readonly modelId: string | null
      readonly variantId: string | null
    }
    readonly companions: readonly (ModelChoice & { readonly state: ServerState })[]
    /** The model and variant of a companion that is being started, joined by a colon. */
    readonly companionLoading: string | null
  }
  load(modelId: string, variantId: string, options: { readonly remember: boolean }): Promise<unknown>
  loadCompanion(modelId: string, variantId: string): Promise<unknown>
}

interface Collaborators {
  readonly ai: LocalModels
  /** Asked at every use, so that a key counts as soon as it is stored. */
  readonly anthropicKey: () => string | undefined
  readonly spent: AnthropicTarget['spent']
}

const ANTHROPIC = OFFERED_MODELS.assistant
const ANTHROPIC_PREFIX = 'anthropic:'
const LOCAL_KEY = /^local:([a-z0-9._-]+):([a-z0-9._-]+)$/
const START_MS = 180_000
const LOOK_EVERY_MS = 500

/** The models that the user may choose for the assistant. A chosen one that isn't running is started. */
export class CodeModels {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Local models first, of these the running ones and then those for code. */
  list(): readonly CodeModelOption[] {
    const { ai, anthropicKey } = this.#with
    const { installed, models } = ai.status()
    const running = new Set(ai.localEndpoints().map(idOf))
    const local = installed.flatMap((choice): CodeModelOption[] => {
      const model = models.find(({ id }) => id === choice.modelId)
      if (!model) return []
      const { name: label, coding, uncensored } = model
      const about = { key: `local:${idOf(choice)}`, label, coding, uncensored, sizeBytes: choice.sizeBytes }
      return [
        { ...about, source: 'local', available: true, running: running.has(idOf(choice)), reason: null },
      ]
    })
    const hasKey = anthropicKey() !== undefined
    const anthropic = ANTHROPIC.map((id): CodeModelOption => {
      const label = MODEL_PRICES[id].name
      const about = { key: ANTHROPIC_PREFIX + id, label, coding: true, uncensored: false, sizeBytes: null }
      const reason = hasKey ? null : 'Add your Anthropic key in Settings.'
      return { ...about, source: 'anthropic', available: hasKey, running: hasKey, reason }
    })
    return [...local.sort(byUse), ...anthropic]
  }

  /** Starts a local model unless it runs or is starting, and waits for that. */
  async useModel(key: string): Promise<void> {
    if (key.startsWith(ANTHROPIC_PREFIX)) return
    const choice = localChoice(key, 'That is not a model.')
    const { modelId, variantId } = choice
    const { server, companions, companionLoading } = this.#with.ai.status()
    if (this.#running(choice) || companionLoading === idOf(choice)) return
    if (companions.some(companion => isSame(companion, choice))) return
    if (!isSame(server, choice)) await this.#with.ai.loadCompanion(modelId, variantId)
    else if (server.state !== 'starting') await this.#with.ai.load(modelId, variantId, { remember: false })
  }

  /** Where a request for this model goes, once it runs. */
  async target(key: string): Promise<ModelTarget> {
    if (key.startsWith(ANTHROPIC_PREFIX)) return this.#anthropic(key.slice(ANTHROPIC_PREFIX.length))
    const choice = localChoice(key, 'Choose a model.')
    let endpoint = await this.endpointFor(choice)
    if (!endpoint) {
      await this.useModel(key)
      endpoint = await this.endpointFor(choice)
    }
    if (endpoint) return { kind: 'local', ...endpoint }
    const name = this.#with.ai.status().models.find(({ id }) => id === choice.modelId)?.name ?? 'That model'
    throw new InvalidInput(`${name} is not running and could not be started. Check Models.`)
  }

  /** The same while it runs. Nothing is started. */
  present(key: string): ModelTarget | undefined {
    if (key.startsWith(ANTHROPIC_PREFIX)) return this.#anthropic(key.slice(ANTHROPIC_PREFIX.length))
    const running = this.#running(localChoice(key, 'Choose a model.'))
    return running && { kind: 'local', ...running.endpoint }
  }

  /** The model's server; waits while it is starting. */
  async endpointFor(choice: ModelChoice): Promise<LocalEndpoint | undefined> {
    const patience = new Patience(START_MS)
    while (!patience.isOver()) {
      const running = this.#running(choice)
      if (running || !this.#isStarting(choice)) return running?.endpoint
      await setTimeout(LOOK_EVERY_MS)
    }
    return undefined
  }

  #anthropic(model: string): ModelTarget {
    if (!ANTHROPIC.some(id => id === model)) throw new InvalidInput('That Claude model is not offered.')
    const key = this.#with.anthropicKey()
    if (!key) throw new InvalidInput('Add your Anthropic key in Settings to use Claude.')
    return { kind: 'anthropic', model, key, spent: this.#with.spent }
  }

  #running(choice: ModelChoice): RunningModel | undefined {
    return this.#with.ai.localEndpoints().find(running => isSame(running, choice))
  }

  #isStarting(choice: ModelChoice): boolean {
    const { server, companions, companionLoading } = this.#with.ai.status()
    return (
      companionLoading === idOf(choice) ||
      [server, ...companions].some(model => model.state === 'starting' && isSame(model, choice))
    )
  }
}

/** How a variant of a model is named in one word. */
export function idOf({ modelId, variantId }: ModelChoice): string {
  return `${modelId}:${variantId}`
}

function isSame(model: { readonly [Id in keyof ModelChoice]: string | null }, choice: ModelChoice): boolean {
  return model.modelId === choice.modelId && model.variantId === choice.variantId
}

function localChoice(key: string, refusal: string): ModelChoice {
  const [, modelId, variantId] = LOCAL_KEY.exec(key) ?? []
  if (!modelId || !variantId) throw new InvalidInput(refusal)
  return { modelId, variantId }
}

function byUse(a: CodeModelOption, b: CodeModelOption): number {
  return (
    Number(b.running) - Number(a.running) ||
    Number(b.coding) - Number(a.coding) ||
    a.label.localeCompare(b.label)
  )
}
