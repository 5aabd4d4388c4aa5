import { numberIn, textIn } from '@velmora/ground'
import type { CatalogEntry } from '../catalog/catalog.ts'
import type { InstalledModel } from './InstalledModel.ts'

/** Of one value of a conversation's memory. */
const BYTES = 2

/**
 * What a catalogue would say of an installed model that it lacks, as far as the file itself tells: all that running it
 * takes. Its licence and what it is good at can't be known.
 */
export async function describeFile(path: string, installed: InstalledModel): Promise<CatalogEntry> {
  // It is rarely needed, and large.
  const { gguf } = await import('@huggingface/gguf')
  const { metadata, parameterCount } = await gguf(path, {
    allowLocalFile: true,
    computeParametersCount: true,
  })
  const facts = Object.fromEntries(Object.entries(metadata).map(([name, value]) => [name, plain(value)]))
  const kind = textIn(facts, 'general.architecture')
  const numberOf = (name: string) => numberIn(facts, `${kind}.${name}`)
  const [layers, nativeContext] = [numberOf('block_count'), numberOf('context_length')]
  if (!layers || !nativeContext) throw new Error(`${path} does not say how it is to be run.`)

  const { modelId, variantId, sha256, sizeBytes, sourceUrl } = installed
  const [experts, activePerToken] = [numberOf('expert_count'), numberOf('expert_used_count')]
  const variant = {
    id: variantId,
    quant: variantId.toUpperCase(),
    file: sourceUrl.split('/').at(-1) ?? '',
    url: sourceUrl,
    sizeBytes,
    sha256,
    qualityNote: '',
  }
  const model = {
    id: modelId,
    name: textIn(facts, 'general.name') || modelId,
    family: kind,
    publisher: textIn(facts, 'general.organization'),
    upstream: { repo: '', revision: '', baseModel: '', url: sourceUrl },
    license: {
      id: textIn(facts, 'general.license'),
      name: textIn(facts, 'general.license.name') || textIn(facts, 'general.license'),
      summary: '',
      restrictions: [],
      // It was when the model was downloaded.
      requiresAcceptance: false,
      redistribution: '',
      url: textIn(facts, 'general.license.link'),
    },
    parameters: parameterCount,
    moe: experts && activePerToken ? { experts, activePerToken } : null,
    layers,
    nativeContext,
    defaultContext: Math.min(USUAL_CONTEXT, nativeContext),
    capabilities: [],
    tradeoffs: '',
    notes: [],
    variants: [variant],
    kvBytesPerToken: memoryPerToken(numberOf, facts[`${kind}.attention.head_count_kv`], layers),
  }
  return { model, variant }
}

/** In tokens, as the catalogue has it for most models. */
const USUAL_CONTEXT = 8_192

/** Null where the file doesn't tell. Layers that remember only the latest words count whole. */
function memoryPerToken(
  numberOf: (name: string) => number | undefined,
  /** In which each layer remembers; some files list them layer by layer. */
  heads: unknown,
  layers: number,
): number | null {
  const allHeads = numberOf('attention.head_count')
  const perHead = allHeads ? (numberOf('embedding_length') ?? 0) / allHeads : 0
  const key = numberOf('attention.key_length') ?? perHead
  const value = numberOf('attention.value_length') ?? perHead
  const remembering = layers / (numberOf('full_attention_interval') ?? 1)
  const kept = Array.isArray(heads)
    ? heads.reduce((sum: number, count) => sum + Number(count), 0)
    : Number(heads ?? allHeads ?? 0) * remembering
  return kept * (key + value) * BYTES || null
}

/** Some files give their numbers as large ones. */
function plain(value: unknown): unknown {
  return typeof value === 'bigint' ? Number(value) : value
}
