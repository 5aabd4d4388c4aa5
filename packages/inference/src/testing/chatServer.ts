import type { IncomingMessage, ServerResponse } from 'node:http'
import type { LocalEndpoint, StopReason } from '@velmora/core/types'
import { recordsIn } from '@velmora/ground'
import { isRecord, parseJson } from '@velmora/ground/json'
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

const KEY = 'launch-key-0123456789abcdef'

export interface ChatServer extends TurnServer {
  readonly endpoint: LocalEndpoint
}

/** Answers `POST /v1/chat/completions` as a local model server does, and refuses what that refuses. */
export async function startChatServer(
  script: ServedScript,
  context = 32_768,
  /** What a model is shown of a conversation with a step. */
  template = 'calls-zq7 results-zq7',
): Promise<ChatServer> {
  const besides = ({ url }: IncomingMessage, response: ServerResponse) => {
    if (url === '/apply-template') sendJson(response, 200, { prompt: template })
    return url === '/apply-template'
  }
  const service = { path: '/v1/chat/completions', key: KEY, check, besides, read, answer, fail }
  const server = await startTurnServer(service, script)
  const endpoint = { baseUrl: `${server.origin}/v1`, apiKey: KEY, model: 'test-local-model', context }
  return { ...server, endpoint }
}

function check({ headers }: IncomingMessage, body: Body): void {
  if (headers.authorization !== `Bearer ${KEY}`) throw new Refusal(401, 'Invalid API Key')
  refuseUnless(headers['content-type'] === 'application/json', 'content-type must be application/json')
  for (const tool of recordsOf(body.tools ?? [], 'tools')) {
    const valid =
      isRecord(tool.function) && typeof tool.function.name === 'string' && isRecord(tool.function.parameters)
    refuseUnless(tool.type === 'function' && valid, 'Invalid tool definition')
    const schema = JSON.stringify(isRecord(tool.function) && tool.function.parameters)
    refuseUnless(!LONG_REPETITION.test(schema), 'Failed to initialize samplers: failed to parse grammar')
    refuseUnless(!schema.includes('"properties":{"any":true'), 'JSON schema conversion failed:\nUnrecognized')
  }
  const messages = recordsOf(body.messages, 'messages')
  refuseUnless(messages.length > 1, 'messages: nothing was asked')
  let open: unknown[] = []
  messages.forEach((message, i) => {
    if (message.role === 'tool') {
      refuseUnless(open.includes(message.tool_call_id), `messages.${i}: no call has this tool_call_id`)
      open = open.filter(id => id !== message.tool_call_id)
    } else {
      refuseUnless(open.length === 0, `messages.${i}: tool_call_ids did not have response messages: ${open}`)
    }
    const calls = recordsIn(message, 'tool_calls')
    const nullable = message.role === 'assistant' && message.content === null
    refuseUnless(typeof message.content === 'string' || nullable, `messages.${i}: Invalid 'content' type`)
    calls.forEach(checkArguments)
    open.push(...calls.map(call => call.id))
  })
}

const LONG_REPETITION = /"(?:max|min)(?:Length|Items)":\d{4}/

/** Many models' chat templates go through the arguments member by member. */
function checkArguments(call: Body): void {
  const args = parseJson(String(isRecord(call.function) && call.function.arguments))
  if (!isRecord(args)) throw new Refusal(500, 'Failed to parse tool call arguments as JSON')
}

function read({ max_tokens, messages }: Body, response: ServerResponse): boolean {
  if (max_tokens !== 0) return false
  const total = JSON.stringify(messages).length
  const progress = [0, total / 2, total].map(processed => ({ total, cache: 0, processed }))
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  for (const prompt_progress of progress)
    response.write(`data: ${JSON.stringify({ choices: [], prompt_progress })}\n\n`)
  response.end('data: [DONE]\n\n')
  return true
}

const FINISH: Partial<Record<StopReason, string>> = { tool_use: 'tool_calls', max_tokens: 'length' }

function answer(turn: ServedTurn, { model, stream }: Body, step: number, response: ServerResponse): void {
  const calls = (turn.toolCalls ?? []).map(({ name, input }, i) => ({
    id: `call_${step}_${i}`,
    type: 'function',
    function: { name, arguments: JSON.stringify(input) },
  }))
  const message = {
    role: 'assistant',
    content: turn.text ?? null,
    ...(turn.progress && { reasoning_content: turn.progress.join('\n\n') }),
    ...(calls.length > 0 && { tool_calls: calls }),
  }
  const stop = turn.stopReason ?? (calls.length > 0 ? 'tool_use' : 'end_turn')
  const usage = { prompt_tokens: 1_000, completion_tokens: 100, total_tokens: 1_100 }
  const finish_reason = FINISH[stop] ?? 'stop'
  if (stream) {
    streamAnswer(turn, finish_reason, usage, response)
    return
  }
  sendJson(response, 200, {
    id: `chatcmpl-${step}`,
    object: 'chat.completion',
    model,
    choices: [{ index: 0, message, finish_reason }],
    usage,
  })
}

/** The text comes in two pieces, and the counts in an event of their own. */
function streamAnswer(
  turn: ServedTurn,
  finish_reason: string,
  usage: object,
  response: ServerResponse,
): void {
  response.writeHead(200, { 'content-type': 'text/event-stream' })
  const send = (event: object) => response.write(`data: ${JSON.stringify(event)}\n\n`)
  const { text = '', progress = [], breaksOff } = turn
  const half = Math.floor(text.length / 2)
  const deltas = [
    ...progress.map(reasoning_content => ({ reasoning_content })),
    { content: text.slice(0, half) },
    { content: text.slice(half) },
  ]
  for (const delta of deltas) send({ choices: [{ index: 0, delta, finish_reason: null }] })
  if (breaksOff) send({ error: { code: 500, message: breaksOff, type: 'server_error' } })
  else {
    send({ choices: [{ index: 0, delta: {}, finish_reason }] })
    send({ choices: [], usage })
    response.write('data: [DONE]\n\n')
  }
  response.end()
}

function fail(status: number, message: string, response: ServerResponse): void {
  sendJson(response, status, { error: { code: status, message, type: 'server_error' } })
}
