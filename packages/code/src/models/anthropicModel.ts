import { numberIn, recordsIn, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord, parseRecord } from '@velmora/ground/json'
import type {
  AnthropicTarget,
  CodeToolCall,
  CodeToolSpec,
  CodeTurn,
  Reply,
  ReplyListener,
  ReplyOptions,
  ToolStep,
} from './conversation.ts'
import { failureIn, type ModelService, post, sse } from './request.ts'

const ANTHROPIC: ModelService = { name: 'Anthropic', fetch: (url, init) => fetch(url, init) }
const MAX_TOKENS = 8_192

export async function streamAnthropic(
  target: AnthropicTarget,
  system: string,
  turns: readonly CodeTurn[],
  { onText, onReasoning }: ReplyListener,
  signal: AbortSignal,
  { maxTokens = MAX_TOKENS }: ReplyOptions,
): Promise<Reply> {
  const body = { max_tokens: maxTokens, system, messages: anthropicMessages(turns), stream: true }
  const response = await askAnthropic(target, body, signal)
  let text = ''
  let tokens: number | null = null
  let cut = false
  for await (const { data } of sse(response)) {
    const event = parseRecord(data) ?? {}
    const delta = isRecord(event.delta) ? event.delta : {}
    if (event.type === 'error') throw new Error(failureIn(event) || 'Anthropic stopped the answer.')
    if (event.type === 'message_delta') {
      tokens = outputTokens(event) ?? tokens
      if (delta.stop_reason === 'max_tokens') cut = true
    }
    if (event.type !== 'content_block_delta') continue
    const piece = textIn(delta, 'text')
    const thought = textIn(delta, 'thinking')
    if (delta.type === 'text_delta' && piece !== '') {
      text += piece
      onText(piece)
    }
    if (delta.type === 'thinking_delta' && thought !== '') onReasoning(thought)
  }
  return { text, tokens, cut }
}

export async function stepAnthropic(
  target: AnthropicTarget,
  system: string,
  turns: readonly CodeTurn[],
  tools: readonly CodeToolSpec[],
  signal: AbortSignal,
): Promise<ToolStep> {
  const response = await askAnthropic(
    target,
    {
      max_tokens: MAX_TOKENS,
      system,
      messages: anthropicMessages(turns),
      tools: tools.map(({ name, description, parameters }) => {
        return { name, description, input_schema: parameters }
      }),
    },
    signal,
  )
  const answer = parseRecord(await response.text()) ?? {}
  const blocks = recordsIn(answer, 'content')
  return {
    text: blocks.map(block => (block.type === 'text' ? textIn(block, 'text') : '')).join(''),
    calls: blocks.flatMap(readCall),
    tokens: outputTokens(answer),
    reasoning: '',
    cut: answer.stop_reason === 'max_tokens',
  }
}

export function askAnthropic(
  { key, model }: Omit<AnthropicTarget, 'kind'>,
  body: object,
  signal: AbortSignal,
) {
  const headers = { 'x-api-key': key, 'anthropic-version': '2023-06-01' }
  return post(ANTHROPIC, 'https://api.anthropic.com/v1/messages', headers, { model, ...body }, signal)
}

function outputTokens(answer: JsonRecord): number | null {
  const usage = isRecord(answer.usage) ? answer.usage : {}
  return numberIn(usage, 'output_tokens') || null
}

function readCall(block: JsonRecord): CodeToolCall[] {
  const [id, name] = [textIn(block, 'id'), textIn(block, 'name')]
  if (block.type !== 'tool_use' || id === '' || name === '') return []
  return [{ id, name, args: isRecord(block.input) ? block.input : {} }]
}

interface Message {
  readonly role: 'user' | 'assistant'
  readonly content: object[]
}

/** Neighbours of one role become one message, so that all results of a step answer it together. */
export function anthropicMessages(turns: readonly CodeTurn[]): readonly Message[] {
  const messages: Message[] = []
  for (const turn of turns) {
    const role = turn.role === 'assistant' ? 'assistant' : 'user'
    const blocks = blocksOf(turn)
    const last = messages.at(-1)
    if (last?.role === role) last.content.push(...blocks)
    else if (blocks.length > 0) messages.push({ role, content: blocks })
  }
  return messages
}

function blocksOf(turn: CodeTurn): object[] {
  switch (turn.role) {
    case 'user':
      return [{ type: 'text', text: turn.content }]
    case 'tool':
      return [{ type: 'tool_result', tool_use_id: turn.callId, content: turn.content }]
    case 'assistant': {
      // Claude may write a line break before a call, but refuses to take blank text back.
      const text = turn.content.trim() === '' ? [] : [{ type: 'text', text: turn.content }]
      const calls = turn.calls ?? []
      return [...text, ...calls.map(({ id, name, args }) => ({ type: 'tool_use', id, name, input: args }))]
    }
  }
}
