import { type LocalEndpoint, MODEL_PRICES, OFFERED_MODELS } from '@velmora/core/types'
import type { AnthropicTarget, ModelTarget } from '@velmora/inference'
import { askModel, NOT_RUNNING, type Prompt, type Reply } from './askModel.ts'
import type { CouncilOption } from './types.ts'

/** A model that runs on this computer. */
export interface RunningModel {
  readonly modelId: string
  readonly variantId: string
  readonly name: string
  readonly endpoint: LocalEndpoint
}

export interface ModelSources {
  /** The main model first. */
  localEndpoints(): readonly RunningModel[]
  /** Asked at every use, so that a key counts as soon as it is stored. */
  anthropicKey(): string | undefined
  /** Hears what each answer on that key used. */
  readonly spent: AnthropicTarget['spent']
}

const LOCAL_PREFIX = 'local:'
const CLAUDE_PREFIX = 'anthropic:'

/** The models that may sit on a council now. */
export class CouncilMembers {
  readonly #sources: ModelSources

  constructor(sources: ModelSources) {
    this.#sources = sources
  }

  /** Those that run here, what would add another one, and Claude. */
  options(): readonly CouncilOption[] {
    const running = this.#sources.localEndpoints()
    const local = running.map(model => option(localKey(model), model.name, 'local', null))
    const hasKey = this.#sources.anthropicKey() !== undefined
    const reason = hasKey ? null : 'Add your Anthropic key in Settings → Account and AI.'
    const claude = OFFERED_MODELS.council.map(id =>
      option(CLAUDE_PREFIX + id, MODEL_PRICES[id].name, 'anthropic', reason),
    )
    return [...local, ...(PLACEHOLDERS[running.length] ?? []), ...claude]
  }

  /** The member's whole reply; `onText` hears all that has come of it so far. */
  ask(key: string, prompt: Prompt, onText: (text: string) => void, signal: AbortSignal): Promise<Reply> {
    return askModel(this.#target(key), prompt, onText, signal)
  }

  #target(member: string): ModelTarget {
    if (isLocal(member)) return { kind: 'local', ...this.#endpoint(member) }
    const key = this.#sources.anthropicKey()
    if (key === undefined) throw new Error('Your Anthropic key is not set.')
    const model = member.slice(CLAUDE_PREFIX.length)
    return { kind: 'anthropic', key, model, spent: this.#sources.spent }
  }

  #endpoint(key: string): LocalEndpoint {
    const model = this.#sources.localEndpoints().find(model => localKey(model) === key)
    if (model) return model.endpoint
    throw new Error(NOT_RUNNING)
  }
}

export function isLocal(memberKey: string): boolean {
  return memberKey.startsWith(LOCAL_PREFIX)
}

function localKey({ modelId, variantId }: RunningModel): string {
  return `${LOCAL_PREFIX}${modelId}:${variantId}`
}

/** What stands in for a model that could run, by how many do. */
const PLACEHOLDERS = [
  [option('local', 'A model on this computer', 'local', 'Load a model in Models first.')],
  [
    option(
      'local-more',
      'Another model on this computer',
      'local',
      'Run a second model in Models (Run alongside) to seat it too.',
    ),
  ],
]

/** Available unless there is a reason against it. */
function option(
  key: string,
  label: string,
  source: CouncilOption['source'],
  reason: string | null,
): CouncilOption {
  return { key, label, source, available: reason === null, reason }
}
