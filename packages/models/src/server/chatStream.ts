import { isRecord, linesOf, numberIn, recordsIn, textIn } from '@velmora/ground'
import type { TokenUsage } from '../types/index.ts'
import { EngineError } from './EngineError.ts'

/** One piece of an answer; the last one is always "done". */
export type ChatChunk =
  | { readonly type: 'delta'; readonly content?: string; readonly reasoning?: string }
  | { readonly type: 'done'; readonly finish: 'stop' | 'length'; readonly usage: TokenUsage | null }

/** Reads the events of a streamed chat completion as they come. */
export async function* parseChatStream(
  body: AsyncIterable<Uint8Array>,
  signal?: AbortSignal,
): AsyncGenerator<ChatChunk> {
  let finish: 'stop' | 'length' = 'stop'
  let usage: TokenUsage | null = null
  for await (const data of eventData(body)) {
    signal?.throwIfAborted()
    if (data === '[DONE]') break
    const event = parse(data)
    for (const choice of recordsIn(event, 'choices')) {
      const delta = isRecord(choice.delta) ? choice.delta : {}
      const content = textIn(delta, 'content')
      const reasoning = textIn(delta, 'reasoning_content')
      if (content || reasoning)
        yield { type: 'delta', ...(content && { content }), ...(reasoning && { reasoning }) }
      if (choice.finish_reason === 'length') finish = 'length'
    }
    usage = usageIn(event) ?? usage
  }
  signal?.throwIfAborted()
  yield { type: 'done', finish, usage }
}

/** The data lines of each event, once a blank line has ended it. */
async function* eventData(body: AsyncIterable<Uint8Array>): AsyncGenerator<string> {
  let event: string[] = []
  for await (const line of linesOf(body)) {
    if (line.startsWith('data:')) event.push(line.slice('data:'.length).trim())
    if (line !== '') continue
    yield* event
    event = []
  }
}

function parse(data: string): Readonly<Record<string, unknown>> {
  let event: unknown
  try {
    event = JSON.parse(data)
  } catch {
    throw new EngineError('bad_response', 'llama-server sent an unreadable stream event.')
  }
  if (!isRecord(event)) return {}
  const { error } = event
  if (error)
    throw new EngineError(
      'engine_failed',
      (isRecord(error) && textIn(error, 'message')) || 'llama-server reported an error.',
    )
  return event
}

function usageIn({ usage }: Readonly<Record<string, unknown>>): TokenUsage | undefined {
  const promptTokens = isRecord(usage) ? numberIn(usage, 'prompt_tokens') : undefined
  if (!isRecord(usage) || promptTokens === undefined) return undefined
  return { promptTokens, completionTokens: numberIn(usage, 'completion_tokens') ?? 0 }
}
