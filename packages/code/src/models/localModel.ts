import type { LocalEndpoint } from '@velmora/core/types'
import { fetchWith, numberIn, recordsIn, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord, parseRecord } from '@velmora/ground/json'
import type {
  CodeToolCall,
  CodeToolSpec,
  CodeTurn,
  LocalTarget,
  Reply,
  ReplyListener,
  ReplyOptions,
  ToolStep,
} from './conversation.ts'
import { failureIn, type ModelService, post, sse } from './request.ts'
import { stripThink, ThinkFilter } from './thinking.ts'

/** Long prompts take a slow model many minutes, after which the platform's own client would give up. */
export const LOCAL: ModelService = {
  name: 'The model on this computer',
  fetch: fetchWith({ headersTimeout: 0, bodyTimeout: 0 }),
}

/** Small models fall into loops without it. */
const REPEAT_GUARD = {
  repeat_penalty: 1.08,
  repeat_last_n: 256,
  dry_multiplier: 0.8,
  dry_base: 1.75,
  dry_allowed_length: 3,
}
export const NO_THINKING = { chat_template_kwargs: { enable_thinking: false } }

export async function streamLocal(
  target: LocalTarget,
  system: string,
  turns: readonly CodeTurn[],
  listener: ReplyListener,
  signal: AbortSignal,
  options: ReplyOptions,
): Promise<Reply> {
  const response = await askLocal(
    target,
    {
      messages: openaiMessages(system, turns),
      stream: true,
      stream_options: { include_usage: true },
      max_tokens: options.maxTokens ?? 4_096,
      temperature: options.temperature ?? 0.3,
      ...(options.thinking === false && NO_THINKING),
      ...REPEAT_GUARD,
    },
    signal,
  )
  let text = ''
  let tokens: number | null = null
  let cut = false
  const filter = new ThinkFilter({
    onText(piece) {
      text += piece
      listener.onText(piece)
    },
    onReasoning: listener.onReasoning,
  })
  for await (const { data } of sse(response)) {
    if (data === '[DONE]') break
    const event = parseRecord(data)
    if (!event) continue
    if (event.error) throw new Error(failureIn(event) || `${LOCAL.name} stopped the answer.`)
    tokens = tokensIn(event, 'completion_tokens') ?? tokens
    const [choice] = recordsIn(event, 'choices')
    if (choice?.finish_reason === 'length') cut = true
    const delta = isRecord(choice?.delta) ? choice.delta : {}
    const reasoning = textIn(delta, 'reasoning_content')
    if (reasoning !== '') listener.onReasoning(reasoning)
    filter.add(textIn(delta, 'content'))
  }
  filter.end()
  return { text: stripThink(text), tokens, cut }
}

export async function stepLocal(
  target: LocalTarget,
  system: string,
  turns: readonly CodeTurn[],
  tools: readonly CodeToolSpec[],
  signal: AbortSignal,
): Promise<ToolStep> {
  const answer = await wholeAnswer(
    target,
    {
      messages: openaiMessages(system, turns),
      tools: tools.map(spec => ({ type: 'function', function: spec })),
      tool_choice: 'auto',
      max_tokens: 4_096,
      temperature: 0.2,
      ...NO_THINKING,
      ...REPEAT_GUARD,
    },
    signal,
  )
  const message = messageIn(answer)
  return {
    text: stripThink(textIn(message, 'content')),
    calls: recordsIn(message, 'tool_calls').flatMap(readCall),
    tokens: tokensIn(answer, 'completion_tokens'),
    reasoning: textIn(message, 'reasoning_content'),
    cut: recordsIn(answer, 'choices')[0]?.finish_reason === 'length',
  }
}

/** An answer that isn't streamed. */
export async function wholeAnswer(
  target: LocalTarget,
  body: object,
  signal: AbortSignal,
): Promise<JsonRecord> {
  const response = await askLocal(target, body, signal)
  return parseRecord(await response.text()) ?? {}
}

export function messageIn(answer: JsonRecord): JsonRecord {
  const message = recordsIn(answer, 'choices')[0]?.message
  return isRecord(message) ? message : {}
}

export function bearer({ apiKey }: LocalEndpoint) {
  return { authorization: `Bearer ${apiKey}` }
}

export function askLocal(target: LocalEndpoint, body: object, signal: AbortSignal) {
  const { baseUrl, model } = target
  return post(LOCAL, `${baseUrl}/chat/completions`, bearer(target), { model, ...body }, signal)
}

function tokensIn(answer: JsonRecord, name: string): number | null {
  const usage = isRecord(answer.usage) ? answer.usage : {}
  return numberIn(usage, name) || null
}

function readCall(call: JsonRecord, index: number): CodeToolCall[] {
  const called = isRecord(call.function) ? call.function : {}
  const name = textIn(called, 'name')
  if (name === '') return []
  const id = textIn(call, 'id') || `call_${Date.now()}_${index}`
  return [{ id, name, args: parseRecord(textIn(called, 'arguments')) ?? {} }]
}

export function openaiMessages(system: string, turns: readonly CodeTurn[]): readonly object[] {
  return [{ role: 'system', content: system }, ...turns.map(openaiMessage)]
}

function openaiMessage(turn: CodeTurn): object {
  switch (turn.role) {
    case 'user':
      return { role: 'user', content: turn.content }
    case 'tool':
      return { role: 'tool', tool_call_id: turn.callId, content: turn.content }
    case 'assistant': {
      const { content, calls = [] } = turn
      if (calls.length === 0) return { role: 'assistant', content }
      const tool_calls = calls.map(({ id, name, args }) => {
        return { id, type: 'function', function: { name, arguments: JSON.stringify(args) } }
      })
      return { role: 'assistant', content: content || null, tool_calls }
    }
  }
}
