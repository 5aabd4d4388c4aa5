import type { IncomingMessage, ServerResponse } from 'node:http'
import { isRecord } from '@velmora/ground/json'
import {
  type Body,
  Refusal,
  recordsOf,
  refuseUnless,
  type ServedScript,
  type ServedTurn,
  sendJson,
  startTurnServer,
  type TurnServer,
} from './turnServer.ts'

const KEY = 'sk-ant-test-0123456789abcdef'

/** Answers `POST /v1/messages` as Anthropic's API does, event by event, and refuses what that refuses. */
export function startAnthropicServer(script: ServedScript): Promise<TurnServer> {
  return startTurnServer({ path: '/v1/messages', key: KEY, check, answer, fail }, script)
}

const FIELDS = new Set([
  ...['model', 'max_tokens', 'system', 'tools', 'tool_choice', 'messages', 'stream'],
  ...['thinking', 'output_config', 'cache_control', 'fallbacks'],
])

function check({ headers }: IncomingMessage, body: Body): void {
  // The client library sends the key in one header or the other, depending on its version.
  const key = headers['x-api-key'] ?? headers.authorization?.replace(/^Bearer /, '')
  if (key !== KEY) throw new Refusal(401, 'invalid x-api-key')
  refuseUnless(headers['anthropic-version'], 'anthropic-version: header is required')
  for (const field of Object.keys(body)) {
    refuseUnless(FIELDS.has(field), `${field}: Extra inputs are not permitted`)
  }
  refuseUnless(typeof body.model === 'string', 'model: Field required')
  refuseUnless(Number.isInteger(body.max_tokens), 'max_tokens: Field required')
  checkBetas(String(headers['anthropic-beta'] ?? '').split(/,\s*/), body)
  checkTools(body.tools)
  checkMessages(recordsOf(body.messages, 'messages'))
}

function checkBetas(betas: readonly string[], { thinking, fallbacks }: Body): void {
  const needed: [unknown, string][] = [
    [isRecord(thinking) && thinking.block_binding, 'thinking-binding-controls-2026-08-01'],
    [isRecord(thinking) && thinking.display === 'updates', 'thinking-display-updates-2026-08-18'],
    [fallbacks, 'server-side-fallback-2026-07-01'],
  ]
  for (const [used, beta] of needed) {
    refuseUnless(!used || betas.includes(beta), `Extra inputs are not permitted without the beta ${beta}`)
  }
}

function checkTools(tools: unknown): void {
  const names = new Set<unknown>()
  for (const [i, { name, input_schema: schema }] of recordsOf(tools ?? [], 'tools').entries()) {
    const place = `tools.${i}.custom.input_schema`
    refuseUnless(/^[\w-]{1,128}$/.test(String(name)), `tools.${name}: invalid name`)
    refuseUnless(!names.has(name), 'tools: Tool names must be unique.')
    refuseUnless(isRecord(schema) && schema.type === 'object', `${place}.type: Field required`)
    refuseUnless(
      !('oneOf' in schema || 'allOf' in schema || 'anyOf' in schema),
      `${place}: input_schema does not support oneOf, allOf, or anyOf at the top level`,
    )
    names.add(name)
  }
}

function checkMessages(messages: readonly Body[]): void {
  refuseUnless(messages[0]?.role === 'user', 'messages: first message must use the "user" role')
  refuseUnless(messages.at(-1)?.role !== 'assistant', 'The conversation must end with a user message.')
  let open: unknown[] = []
  messages.forEach(({ role, content }, i) => {
    refuseUnless(['user', 'assistant', 'system'].includes(String(role)), `messages.${i}.role: invalid`)
    const blocks =
      typeof content === 'string'
        ? [{ type: 'text', text: content }]
        : recordsOf(content, `messages.${i}.content`)
    if (role === 'system') {
      const isInPlace =
        messages[i - 1]?.role === 'user' && (messages[i + 1]?.role ?? 'assistant') === 'assistant'
      refuseUnless(isInPlace, `messages.${i}: a system message must stand between a user's and an answer`)
    }
    const handover = blocks.findLastIndex(block => block.type === 'fallback')
    const declined = blocks.slice(0, Math.max(handover, 0)).map(block => block.type)
    refuseUnless(
      !declined.includes('tool_use') && !declined.includes('thinking'),
      `messages.${i}: calls and thinking from before the last \`fallback\` block must be left out`,
    )
    refuseUnless(blocks.length > 0, `messages.${i}: all messages must have non-empty content`)
    blocks.forEach(checkBlock)
    refuseUnless(
      blocks.at(-1)?.type !== 'thinking',
      `messages.${i}: The final block in an assistant message cannot be \`thinking\`.`,
    )

    const answered = blocks.filter(block => block.type === 'tool_result').map(block => block.tool_use_id)
    const missing = open.filter(id => !answered.includes(id))
    refuseUnless(
      missing.length === 0,
      `messages.${i}: \`tool_use\` ids were found without \`tool_result\` blocks immediately after: ${missing}`,
    )
    const unexpected = answered.filter(id => !open.includes(id))
    refuseUnless(
      unexpected.length === 0,
      `messages.${i}: unexpected \`tool_use_id\` found in \`tool_result\` blocks: ${unexpected}`,
    )
    open = blocks.filter(block => block.type === 'tool_use').map(block => block.id)
  })
}

function checkBlock(block: Body): void {
  if (block.type === 'text') {
    refuseUnless(
      typeof block.text === 'string' && block.text.trim(),
      'messages: text content blocks must contain non-whitespace text',
    )
  }
  if (block.type === 'tool_use') {
    refuseUnless(isRecord(block.input), 'tool_use.input: Input should be an object')
    refuseUnless(/^[\w-]{1,128}$/.test(String(block.name)), 'tool_use.name: String should match pattern')
    refuseUnless(/^[\w-]+$/.test(String(block.id)), 'tool_use.id: String should match pattern')
  }
  if (block.type === 'tool_result') {
    const parts = typeof block.content === 'string' ? [] : recordsOf(block.content, 'tool_result.content')
    parts.forEach(checkBlock)
    refuseUnless(
      !block.is_error || parts.length > 0,
      'tool_result: content cannot be empty if `is_error` is true',
    )
    refuseUnless(
      !block.is_error || parts.every(part => part.type === 'text'),
      'tool_result: all content must be type "text" if "is_error" is true',
    )
  }
}

function answer(turn: ServedTurn, { model, stream }: Body, step: number, response: ServerResponse): void {
  const stop_reason = turn.stopReason ?? (turn.toolCalls?.length ? 'tool_use' : 'end_turn')
  const usage = { input_tokens: 1_000, cache_read_input_tokens: 200, cache_creation_input_tokens: 30 }
  if (!stream) {
    const text = turn.text === undefined ? [] : [{ type: 'text', text: turn.text }]
    const calls = (turn.toolCalls ?? []).map(({ name, input }, i) => {
      return { type: 'tool_use', id: `toolu_${step}_${i}`, name, input }
    })
    const message = { id: `msg_${step}`, type: 'message', role: 'assistant', model, stop_reason }
    const content = [...text, ...calls]
    sendJson(response, 200, { ...message, content, usage: { ...usage, output_tokens: 100 } })
    return
  }
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const send = (type: string, data: object = {}) => {
    response.write(`event: ${type}\ndata: ${JSON.stringify({ type, ...data })}\n\n`)
  }
  const message = { id: `msg_${step}`, type: 'message', role: 'assistant', model, content: [] }
  send('message_start', {
    message: { ...message, stop_reason: null, stop_sequence: null, usage: { ...usage, output_tokens: 1 } },
  })
  blocksOf(turn, step).forEach(({ start, deltas }, index) => {
    send('content_block_start', { index, content_block: start })
    for (const delta of deltas) send('content_block_delta', { index, delta })
    send('content_block_stop', { index })
  })
  send('ping')
  if (turn.endsEarly) {
    response.end()
    return
  }
  if (turn.breaksOff) {
    send('error', { error: { type: turn.breaksOff, message: 'Broken off' } })
    response.end()
    return
  }
  send('message_delta', {
    delta: {
      stop_reason,
      stop_sequence: null,
      ...(turn.refusal && { stop_details: { type: 'refusal', ...turn.refusal } }),
    },
    usage: { ...usage, output_tokens: 100 },
  })
  send('message_stop')
  response.end()
}

interface StreamedBlock {
  readonly start: object
  readonly deltas: readonly object[]
}

const FALLBACK = {
  type: 'fallback',
  from: { model: 'claude-opus-5-5' },
  to: { model: 'claude-haiku-5-5' },
  trigger: { type: 'refusal', category: null },
}

/** Each block as the service streams it: an empty start, then its content in pieces. */
function blocksOf(turn: ServedTurn, step: string | number): StreamedBlock[] {
  const thinking = (turn.progress ?? []).map(text => ({
    start: { type: 'thinking', thinking: '', signature: '' },
    deltas: [
      { type: 'thinking_delta', thinking: text },
      { type: 'signature_delta', signature: 'c2lnbmF0dXJl' },
    ],
  }))
  const text = turn.text === undefined ? [] : [turn.text]
  const texts = text.map(text => ({
    start: { type: 'text', text: '' },
    deltas: [{ type: 'text_delta', text }],
  }))
  const calls = (turn.toolCalls ?? []).map(({ name, input }, i) => {
    const json = JSON.stringify(input)
    const half = Math.floor(json.length / 2)
    return {
      start: { type: 'tool_use', id: `toolu_${step}_${i}`, name, input: {} },
      deltas: [json.slice(0, half), json.slice(half)].map(partial_json => ({
        type: 'input_json_delta',
        partial_json,
      })),
    }
  })
  const before = turn.before
    ? [...blocksOf(turn.before, `${step}_before`), { start: FALLBACK, deltas: [] }]
    : []
  return [...before, ...thinking, ...texts, ...calls]
}

const ERROR_TYPES: Readonly<Record<number, string>> = {
  400: 'invalid_request_error',
  401: 'authentication_error',
  404: 'not_found_error',
  429: 'rate_limit_error',
  529: 'overloaded_error',
}

function fail(status: number, message: string, response: ServerResponse): void {
  sendJson(response, status, { type: 'error', error: { type: ERROR_TYPES[status] ?? 'api_error', message } })
}
