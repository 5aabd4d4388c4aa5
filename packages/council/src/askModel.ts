import { askAnthropic, askLocal, failureIn, NO_THINKING, ServiceRefusal, sse } from '@velmora/code/models'
import type { LocalEndpoint } from '@velmora/core/types'
import { isRecord, type JsonRecord, parseRecord, recordsIn, textIn } from '@velmora/ground'

export interface Prompt {
  readonly system: string
  readonly user: string
  readonly maxTokens: number
}

type TextListener = (text: string) => void

export const NOT_RUNNING = 'That model is no longer running on this computer. Start it again in Models.'
const NOT_REACHED = "Velmora couldn't reach Anthropic. Check your internet connection, then try again."

/** A model that only thought gives its thoughts. */
export async function askLocalModel(
  endpoint: LocalEndpoint,
  { system, user, maxTokens }: Prompt,
  onText: TextListener,
  signal: AbortSignal,
): Promise<string> {
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content: user },
  ]
  const body = { messages, temperature: 0.6, max_tokens: maxTokens, stream: true, ...NO_THINKING }
  const response = await askLocal(endpoint, body, signal).catch(error =>
    fail(error, NOT_RUNNING, ({ status }) => `The model on this computer answered ${status}.`),
  )
  let text = ''
  let thoughts = ''
  for await (const event of eventsOf(response, NOT_RUNNING)) {
    if (event.error) throw new Error(failureIn(event) || 'The model on this computer stopped the answer.')
    const [choice] = recordsIn(event, 'choices')
    const delta = isRecord(choice?.delta) ? choice.delta : {}
    thoughts += textIn(delta, 'reasoning_content')
    const piece = textIn(delta, 'content')
    if (piece === '') continue
    text += piece
    onText(text)
  }
  return withoutThoughts(text) || thoughts.trim()
}

export async function askClaude(
  target: { readonly key: string; readonly model: string },
  { system, user, maxTokens }: Prompt,
  onText: TextListener,
  signal: AbortSignal,
): Promise<string> {
  const messages = [{ role: 'user', content: user }]
  const body = { max_tokens: maxTokens, system, stream: true, messages }
  const response = await askAnthropic(target, body, signal).catch(error =>
    fail(error, NOT_REACHED, ({ reason, status }) => reason || `Anthropic answered ${status}.`),
  )
  let text = ''
  for await (const event of eventsOf(response, NOT_REACHED)) {
    if (event.type === 'error') throw new Error(failureIn(event) || 'Anthropic stopped the answer.')
    const delta = isRecord(event.delta) ? event.delta : {}
    const piece = delta.type === 'text_delta' ? textIn(delta, 'text') : ''
    if (piece === '') continue
    text += piece
    onText(text)
  }
  return withoutThoughts(text)
}

/** What a model says apart from its thinking aloud, whose end may still be to come. */
export function withoutThoughts(text: string): string {
  return text.replace(/<think>[\s\S]*?(?:<\/think>|$)/g, '').trim()
}

/** `lost` says that there is no connection; its own words for that ("terminated") tell the user nothing. */
function fail(cause: unknown, lost: string, refused: (refusal: ServiceRefusal) => string): never {
  throw new Error(cause instanceof ServiceRefusal ? refused(cause) : lost, { cause })
}

type Streamed = Parameters<typeof sse>[0]

async function* eventsOf({ body }: Streamed, lost: string): AsyncGenerator<JsonRecord> {
  for await (const { data } of sse({ body: body && whole(body, lost) })) {
    if (data === '[DONE]') return
    const event = parseRecord(data)
    if (event) yield event
  }
}

/** A last line counts also when the service doesn't end it. */
async function* whole(body: AsyncIterable<Uint8Array>, lost: string): AsyncGenerator<Uint8Array> {
  try {
    yield* body
  } catch (cause) {
    throw new Error(lost, { cause })
  }
  yield new TextEncoder().encode('\n')
}
