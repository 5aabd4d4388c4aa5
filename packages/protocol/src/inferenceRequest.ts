import { isRecord } from '@velmora/ground/json'

export const INFERENCE_LIMITS = {
  maxMessages: 200,
  maxRequestChars: 200_000,
  maxTokens: 8192,
  maxStop: 4,
  maxStopChars: 64,
} as const

const ROLES = ['system', 'user', 'assistant'] as const
const MAX_SEED = 2 ** 31 - 1

export interface InferenceMessage {
  readonly role: (typeof ROLES)[number]
  readonly content: string
}

/** What another device may ask of the model on this computer. */
export interface InferenceRequest {
  readonly messages: readonly InferenceMessage[]
  readonly maxTokens?: number
  readonly temperature?: number
  readonly topP?: number
  readonly stop?: readonly string[]
  readonly seed?: number
}

/** Goes back to the requester as it is. */
export class InferenceRequestError extends Error {
  override readonly name = 'InferenceRequestError'
  readonly code: 'invalid_request' | 'unsupported' | 'too_large'

  constructor(code: InferenceRequestError['code'], message: string) {
    super(message)
    this.code = code
  }
}

/** A field that is null counts as absent. */
export function validateInferenceRequest(input: unknown): InferenceRequest {
  if (!isRecord(input)) throw invalid('The request must be a JSON object.')
  const messages = messagesOf(input.messages)
  const { maxTokens, stop, seed, temperature, topP } = input
  const tokens = numberFrom(maxTokens, 'max_tokens', 1, INFERENCE_LIMITS.maxTokens)
  if (tokens !== undefined && !Number.isInteger(tokens)) throw invalid('max_tokens must be a whole number.')
  const stops = stop === undefined || stop === null ? undefined : stopsOf(stop)
  const chosenSeed = numberFrom(seed, 'seed', 0, MAX_SEED)
  const heat = numberFrom(temperature, 'temperature', 0, 2)
  const share = numberFrom(topP, 'top_p', 0, 1)
  return {
    messages,
    ...(tokens !== undefined && { maxTokens: tokens }),
    ...(heat !== undefined && { temperature: heat }),
    ...(share !== undefined && { topP: share }),
    ...(stops && { stop: stops }),
    ...(chosenSeed !== undefined && { seed: Math.floor(chosenSeed) }),
  }
}

function messagesOf(value: unknown): readonly InferenceMessage[] {
  if (!Array.isArray(value) || value.length === 0) throw invalid('messages must be a non-empty array.')
  if (value.length > INFERENCE_LIMITS.maxMessages) throw invalid('At most 200 messages.')
  const messages = Array.from(value, messageOf)
  const length = messages.reduce((sum, { content }) => sum + content.length, 0)
  if (length > INFERENCE_LIMITS.maxRequestChars)
    throw new InferenceRequestError('too_large', 'The messages are too long (at most 200000 characters).')
  return messages
}

function messageOf(value: unknown, index: number): InferenceMessage {
  const message = isRecord(value) ? value : {}
  const role = ROLES.find(each => each === message.role)
  if (!role) throw invalid(`messages[${index}].role must be system, user or assistant.`)
  const content = contentOf(message.content)
  if (content === undefined)
    throw new InferenceRequestError(
      'unsupported',
      `messages[${index}].content must be text (images, audio and tool calls are not supported yet).`,
    )
  return { role, content }
}

function contentOf(content: unknown): string | undefined {
  if (typeof content === 'string') return content
  if (!Array.isArray(content)) return undefined
  const texts = content.map(part => (isRecord(part) && part.type === 'text' ? part.text : undefined))
  return texts.every(text => typeof text === 'string') ? texts.join('') : undefined
}

function stopsOf(stop: unknown): readonly string[] {
  const texts: readonly unknown[] = Array.isArray(stop) ? stop : [stop]
  const { maxStop, maxStopChars } = INFERENCE_LIMITS
  const isStop = (text: unknown): text is string =>
    typeof text === 'string' && text.length > 0 && text.length <= maxStopChars
  if (texts.length <= maxStop && texts.every(isStop)) return texts
  throw invalid('stop must be up to 4 non-empty strings.')
}

function numberFrom(value: unknown, name: string, min: number, max: number): number | undefined {
  if (value === undefined || value === null) return undefined
  if (typeof value === 'number' && value >= min && value <= max) return value
  throw invalid(`${name} must be a number from ${min} to ${max}.`)
}

function invalid(message: string): InferenceRequestError {
  return new InferenceRequestError('invalid_request', message)
}
