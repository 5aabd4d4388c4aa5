import type { LocalEndpoint } from '@velmora/core/types'
import { textIn } from '@velmora/ground'
import { parseRecord } from '@velmora/ground/json'
import type { ChatMessage, ChatToolCall } from './chatMessages.ts'
import { addressOf } from './metricsOf.ts'

/** What a model's chat template leaves out of its own earlier steps. */
export interface LeftOut {
  readonly calls: boolean
  readonly results: boolean
}

/** Shows in a prompt only where the template puts it there. */
const MARKS = { calls: 'calls-zq7', results: 'results-zq7' }
const CALL: ChatToolCall = {
  id: 'call_1',
  type: 'function',
  function: { name: 'look', arguments: `{"at":"${MARKS.calls}"}` },
}
const SAMPLE = {
  messages: [
    { role: 'user', content: 'Look.' },
    { role: 'assistant', content: null, tool_calls: [CALL] },
    { role: 'tool', tool_call_id: CALL.id, content: MARKS.results },
  ],
  tools: [
    {
      type: 'function',
      function: {
        name: 'look',
        description: 'Look.',
        parameters: { type: 'object', properties: { at: { type: 'string' } } },
      },
    },
  ],
}

/** The server answers between two steps of its work. */
const LONGEST_MS = 30_000

/**
 * Lets the model's server lay out a step. One that can't do that is taken to leave out nothing; of one that doesn't
 * answer now, nothing is known.
 */
export async function leftOutBy(endpoint: LocalEndpoint): Promise<LeftOut | undefined> {
  try {
    const response = await fetch(addressOf(endpoint, '/apply-template'), {
      method: 'POST',
      headers: { 'content-type': 'application/json', authorization: `Bearer ${endpoint.apiKey}` },
      body: JSON.stringify(SAMPLE),
      signal: AbortSignal.timeout(LONGEST_MS),
    })
    const prompt = response.ok ? textIn(parseRecord(await response.text()) ?? {}, 'prompt') : ''
    const lacks = (mark: string) => prompt !== '' && !prompt.includes(mark)
    return { calls: lacks(MARKS.calls), results: lacks(MARKS.results) }
  } catch {
    return undefined
  }
}

/**
 * A conversation for models whose template leaves out their steps: they would see empty answers, and begin anew each time.
 * A call stands there as it is also found in an answer, should the model write one like it.
 */
export function stepsAsText(messages: readonly ChatMessage[], leftOut: LeftOut): readonly ChatMessage[] {
  if (!leftOut.calls && !leftOut.results) return messages
  return messages.map((message): ChatMessage => {
    if (message.role === 'tool')
      return leftOut.results ? { role: 'user', content: `Result of your call:\n${message.content}` } : message
    if (message.role !== 'assistant' || !message.tool_calls || !leftOut.calls) return message
    const calls = message.tool_calls.map(({ function: { name, arguments: args } }) => {
      return `<tool_call>\n{"name": ${JSON.stringify(name)}, "arguments": ${args}}\n</tool_call>`
    })
    return { role: 'assistant', content: [message.content, ...calls].filter(Boolean).join('\n') }
  })
}
