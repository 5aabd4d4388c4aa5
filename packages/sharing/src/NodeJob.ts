import { isRecord, numberIn, textIn } from '@velmora/ground'
import type { ChatChunk } from '@velmora/models'
import type { InferenceRequest, SealedBox } from '@velmora/protocol'

/** A question of another device to the model here, as the gateway delivers it. */
export interface NodeJob {
  readonly id: string
  readonly model: string
  readonly ephemeralPublicKey: string
  readonly request: SealedBox
  readonly deadlineAt: number
}

export type TokenUsage = { readonly promptTokens: number; readonly completionTokens: number }

/** A local model that answers. */
export interface Engine {
  chat(request: InferenceRequest, signal: AbortSignal): AsyncIterable<ChatChunk>
}

export interface JobOutcome {
  readonly id: string
  readonly model: string
  readonly status: 'completed' | 'failed' | 'cancelled'
  readonly ms: number
  readonly code?: string
  readonly usage?: TokenUsage
}

/** Ids are remembered, so a gateway must not fill the memory with them. */
const MAX_ID = 200

export function jobIn(value: unknown): NodeJob | undefined {
  if (!isRecord(value) || typeof value.id !== 'string' || !value.id || value.id.length > MAX_ID)
    return undefined
  const box = isRecord(value.request) ? value.request : {}
  return {
    id: value.id,
    model: textIn(value, 'model'),
    ephemeralPublicKey: textIn(value, 'ephemeralPublicKey'),
    request: { n: textIn(box, 'n'), c: textIn(box, 'c') },
    deadlineAt: numberIn(value, 'deadlineAt') ?? 0,
  }
}
