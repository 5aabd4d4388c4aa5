import { numberIn, recordsIn, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import { type ChatToolCall, parseArguments } from './chatMessages.ts'
import type { ModelStep, ModelToolCall } from './contract.ts'
import { LocalModelError } from './localErrors.ts'
import { mapFinish } from './stopReasons.ts'
import { stripThinking } from './stripThinking.ts'

/** Reads the answer of a chat completions server. `model` stands in when the answer names none. */
export function readStep(answer: JsonRecord, model: string): ModelStep {
  const choice = recordsIn(answer, 'choices')[0]
  const message = choice?.message
  if (!isRecord(message)) throw new LocalModelError(502, 'The local model returned no message.')

  const stored: ChatToolCall[] = []
  const toolCalls: ModelToolCall[] = []
  recordsIn(message, 'tool_calls').forEach((call, i) => {
    const called = isRecord(call.function) ? call.function : {}
    const args = called.arguments ?? {}
    const id = textIn(call, 'id') || `call_${Date.now().toString(36)}_${i}`
    const name = textIn(called, 'name')
    const text = typeof args === 'string' ? args : JSON.stringify(args)
    stored.push({ id, type: 'function', function: { name, arguments: text } })
    toolCalls.push({ id, name, input: parseArguments(args) })
  })

  const content = typeof message.content === 'string' ? message.content : null
  const reasoning = textIn(message, 'reasoning_content').trim()
  const usage = isRecord(answer.usage) ? answer.usage : {}
  return {
    assistant: {
      role: 'assistant',
      content: { role: 'assistant', content, ...(stored.length > 0 && { tool_calls: stored }) },
    },
    toolCalls,
    text: stripThinking(content ?? ''),
    progress: reasoning ? [shorten(reasoning)] : [],
    stopReason: mapFinish(choice?.finish_reason, toolCalls.length > 0),
    usage: {
      model: textIn(answer, 'model') || model,
      inputTokens: numberIn(usage, 'prompt_tokens') ?? 0,
      outputTokens: numberIn(usage, 'completion_tokens') ?? 0,
      cacheReadTokens: 0,
      cacheWriteTokens: 0,
      costUsd: 0,
    },
  }
}

/** The last paragraph, which says best where the model is. */
export function shorten(text: string): string {
  const paragraphs = text.split(/\n[^\S\n]*\n/).filter(paragraph => paragraph.trim())
  const last = (paragraphs.at(-1) ?? text).trim()
  return last.length > 400 ? `${last.slice(0, 399)}…` : last
}
