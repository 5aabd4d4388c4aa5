import type { LocalEndpoint } from '@velmora/core/types'
import { fetchWith, messageOf } from '@velmora/ground'
import { type ChatChunk, parseChatStream } from './chatStream.ts'
import { EngineError } from './EngineError.ts'

/** A question to a local model, with the conversation so far. */
export interface InferenceRequest {
  readonly messages: readonly { readonly role: 'system' | 'user' | 'assistant'; readonly content: string }[]
  readonly maxTokens?: number
  readonly temperature?: number
  readonly topP?: number
  readonly stop?: readonly string[]
  readonly seed?: number
}

/** The platform's own client gives up after five minutes, while a slow model is still reading the question. */
const patientFetch = fetchWith({ headersTimeout: 0, bodyTimeout: 0 })

export async function* chat(
  { baseUrl, apiKey, model }: LocalEndpoint,
  request: InferenceRequest,
  signal?: AbortSignal,
): AsyncGenerator<ChatChunk> {
  const asked = patientFetch(`${baseUrl}/chat/completions`, {
    method: 'POST',
    headers: {
      authorization: `Bearer ${apiKey}`,
      'content-type': 'application/json',
      accept: 'text/event-stream',
    },
    body: JSON.stringify({
      model,
      messages: request.messages,
      stream: true,
      stream_options: { include_usage: true },
      max_tokens: request.maxTokens,
      temperature: request.temperature,
      top_p: request.topP,
      stop: request.stop,
      seed: request.seed,
    }),
    signal: signal ?? null,
  })
  const response = await asked.catch((error: unknown) => {
    signal?.throwIfAborted()
    throw new EngineError('engine_failed', `llama-server did not answer (${messageOf(error)}).`)
  })
  if (!response.ok || !response.body) {
    const text = await response.text()
    throw new EngineError('engine_failed', `llama-server answered ${response.status}: ${text.slice(0, 300)}`)
  }
  yield* parseChatStream(response.body, signal)
}
