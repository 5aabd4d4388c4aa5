import { linesOf, recordIn, textIn } from '@velmora/ground'
import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import { failureIn, lost, ModelFailure, unreadable } from '../ModelFailure.ts'

/** The events of a streamed answer as they come. One that can't be read, or tells of an error, ends it as a failure. */
export async function* sse(
  body: AsyncIterable<Uint8Array> | Iterable<Uint8Array>,
  who: string,
  signal?: AbortSignal,
): AsyncGenerator<JsonRecord> {
  for await (const data of eventData(received(body, who, signal))) {
    signal?.throwIfAborted()
    if (data === '[DONE]') break
    const event = parseRecord(data) ?? unreadable(who)
    if (event.error) {
      const reason = failureIn(event)
      const type = textIn(recordIn(event, 'error'), 'type')
      throw new ModelFailure('stopped', reason || `${who} stopped the answer.`, { reason, type })
    }
    yield event
  }
  signal?.throwIfAborted()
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

async function* received(
  body: Parameters<typeof sse>[0],
  who: string,
  signal: AbortSignal | undefined,
): AsyncGenerator<Uint8Array> {
  try {
    yield* body
  } catch (error) {
    lost(who, error, signal)
  }
}
