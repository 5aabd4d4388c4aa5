import { gistOf } from '@velmora/core'
import { type StopReason, stripThinking } from '@velmora/core/types'
import { numberIn, recordIn, recordsIn, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import type { Answer, AnswerUsage, ToolCall } from '../Answer.ts'
import { gotNowhere } from '../gotNowhere.ts'
import { unreadable } from '../ModelFailure.ts'
import type { ChatRequest } from './askLocal.ts'
import { callAfterThoughts, callsInText } from './callsInText.ts'
import { type ChatToolCall, parseArguments, type StoredAnswer } from './chatMessages.ts'

export interface LocalAnswer extends Answer {
  readonly model: string
  /** The answer as it goes back to the model. */
  readonly message: StoredAnswer
  /** How fast the server was by its own clock. */
  readonly timings: JsonRecord
}

/** Reads the answer of a chat completions server to somebody who offered these tools in this conversation. */
export function readAnswer(
  answer: JsonRecord,
  model: string,
  { tools = [], messages = [] }: Partial<Pick<ChatRequest, 'tools' | 'messages'>> = {},
): LocalAnswer {
  const [choice = {}] = recordsIn(answer, 'choices')
  const { message } = choice
  if (!isRecord(message)) unreadable('The model on this computer')
  const written = typeof message.content === 'string' ? message.content : null
  const told = recordsIn(message, 'tool_calls').map(readCall)
  const read = messages.flatMap(({ role, content }) => (role === 'assistant' ? [] : (content ?? [])))
  const inText = told.length === 0 ? callsInText(written ?? '', tools, read) : undefined
  const content = inText ? inText.text || null : written
  const text = stripThinking(content ?? '', 'begun')
  const reasoning = textIn(message, 'reasoning_content')
  // A server that looks for calls only behind the thoughts leaves this one there.
  const inThoughts =
    told.length === 0 && !inText && !text ? callAfterThoughts(reasoning, tools, read) : undefined
  const stored = (inText ?? inThoughts)?.calls ?? told
  const answered = {
    text,
    reasoning,
    calls: stored.map(({ id, function: { name, arguments: args } }): ToolCall => {
      return { id, name, args: parseArguments(args) }
    }),
    stopReason: whyStopped(choice.finish_reason, stored.length > 0),
    usage: usageIn(answer) ?? null,
  }
  return {
    ...answered,
    gotNowhere: gotNowhere(answered),
    model: textIn(answer, 'model') || model,
    message: storedAnswer(content, text, inThoughts?.text ?? reasoning, stored),
    timings: recordIn(answer, 'timings'),
  }
}

/** Whatever a model found out on the way to a call, it would have to find out again for the next one. */
function storedAnswer(
  content: string | null,
  text: string,
  reasoning: string,
  calls: readonly ChatToolCall[],
): StoredAnswer {
  if (calls.length === 0) return { role: 'assistant', content }
  const thought = text ? '' : gistOf(`${reasoning}\n${(content ?? '').replace(/<\/?think>/g, '')}`)
  if (!thought) return { role: 'assistant', content, tool_calls: calls }
  return { role: 'assistant', content: null, thought, tool_calls: calls }
}

export function whyStopped(finish: unknown, hasCalls: boolean): StopReason {
  // Also of a call, which may lack its end then.
  if (finish === 'length') return 'max_tokens'
  if (hasCalls || finish === 'tool_calls') return 'tool_use'
  return finish === 'stop' ? 'end_turn' : 'other'
}

/** What the server still knew of the conversation isn't told apart, since it costs nothing. */
export function usageIn(answer: JsonRecord): AnswerUsage | undefined {
  const usage = recordIn(answer, 'usage')
  const inputTokens = numberIn(usage, 'prompt_tokens')
  if (inputTokens === undefined) return undefined
  const outputTokens = numberIn(usage, 'completion_tokens') ?? 0
  return { inputTokens, outputTokens, cacheWriteTokens: 0, cacheReadTokens: 0 }
}

function readCall(call: JsonRecord, index: number): ChatToolCall {
  const called = recordIn(call, 'function')
  const args = called.arguments ?? {}
  return {
    id: textIn(call, 'id') || `call_${Date.now().toString(36)}_${index}`,
    type: 'function',
    function: {
      name: textIn(called, 'name'),
      arguments: typeof args === 'string' ? args : JSON.stringify(args),
    },
  }
}
