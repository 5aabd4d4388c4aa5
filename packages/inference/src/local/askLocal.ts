import type { LocalEndpoint, ModelToolSpec, RoomTaken } from '@velmora/core/types'
import { recordIn, recordsIn, textIn } from '@velmora/ground'
import type { JsonRecord } from '@velmora/ground/json'
import type { Answer, AnswerPiece, AnswerUsage } from '../Answer.ts'
import { type LocalAnswer, readAnswer, usageIn, whyStopped } from './chatAnswer.ts'
import type { ChatMessage } from './chatMessages.ts'
import { looserTools, toChatTools } from './chatTools.ts'
import { inTurns } from './chatTurns.ts'
import { habitsOf } from './habits.ts'
import { isSchemaRefusal, isTurnsRefusal, mayComeOutBetter } from './localErrors.ts'
import { postStream, postWhole } from './post.ts'
import { leftOutBy, stepsAsText } from './stepsAsText.ts'

/** A request for a chat completion. What has the server's own names goes there as it is. */
export interface ChatRequest {
  readonly messages: readonly ChatMessage[]
  readonly tools?: readonly ModelToolSpec[]
  readonly max_tokens?: number | undefined
  readonly temperature?: number | undefined
  readonly top_p?: number | undefined
  readonly stop?: readonly string[] | undefined
  readonly seed?: number | undefined
  readonly chat_template_kwargs?: JsonRecord
  /** For code that stands among its like, and for whoever decides on the sampling elsewhere. */
  readonly mayRepeat?: boolean
}

export interface AskOptions {
  /** After it, a server that has nothing in work is given up. */
  readonly timeoutMs?: number | undefined
}

/** A part of a request. */
export const NO_THINKING = { chat_template_kwargs: { enable_thinking: false } }

/**
 * Small models fall into loops without it. What repeats itself at a distance of up to 256 tokens, for more than 256
 * tokens, is a loop. Anything stricter would also keep the model from copying what it was shown, such as a path.
 */
const REPEAT_GUARD = {
  repeat_penalty: 1.08,
  repeat_last_n: 256,
  dry_multiplier: 0.8,
  dry_base: 1.75,
  dry_allowed_length: 256,
  dry_penalty_last_n: 512,
  // By default a line's end ends a repetition, and most loops have one. The server wants at least one.
  dry_sequence_breakers: ['\u0001'],
}

/** Each answer is drawn anew, so the next one may be one that the server can read. */
const MOST_FAILURES = 3

/** What a model on this computer answers, once the answer is whole. */
export function askLocal(
  endpoint: LocalEndpoint,
  request: ChatRequest,
  signal?: AbortSignal,
  { timeoutMs }: AskOptions = {},
): Promise<LocalAnswer> {
  return inItsWay(endpoint, request, async body => {
    const posted = {
      path: '/v1/chat/completions',
      body: { ...body, stream: false },
      signal,
      timeoutMs,
    } as const
    const answer = readAnswer(await postWhole(endpoint, posted), endpoint.model, request)
    return { ...answer, roomTaken: roomTaken(endpoint, request, answer) }
  })
}

interface ReadOptions extends AskOptions {
  readonly isAhead?: boolean
  /** Hears how much has been read, from 0 to 1, of what the server didn't know yet. */
  readonly onReading?: (share: number) => void
}

/** Lets the model read a request without an answer. The server tells only so how far it is, and knows it from then on. */
export function readLocal(
  endpoint: LocalEndpoint,
  request: ChatRequest,
  signal: AbortSignal,
  { timeoutMs, isAhead, onReading }: ReadOptions = {},
): Promise<void> {
  return inItsWay(endpoint, { ...request, max_tokens: 0 }, async body => {
    const streamed = { ...body, stream: true, return_progress: true }
    const posted = { path: '/v1/chat/completions', body: streamed, signal, timeoutMs, isAhead } as const
    for await (const event of postStream(endpoint, posted)) {
      const { total = 0, cache = 0, processed = 0 } = recordIn(event, 'prompt_progress')
      const [read, all] = [Number(processed) - Number(cache), Number(total) - Number(cache)]
      if (all > WORTH_TELLING) onReading?.(read / all)
    }
  })
}

/** In tokens. Any computer reads fewer in some seconds. */
const WORTH_TELLING = 512

function roomTaken(
  { context }: LocalEndpoint,
  { max_tokens: longest }: ChatRequest,
  { stopReason, usage }: Answer,
): RoomTaken | undefined {
  if (!usage || !context) return undefined
  const { inputTokens: tokens } = usage
  // Nothing but a lack of room ends an answer before it has reached its own limit.
  const cutAnswer = stopReason === 'max_tokens' && longest !== undefined && tokens + longest > context
  return { tokens, context, ...(cutAnswer && { cutAnswer }) }
}

/** The same, piece by piece. The model can call no tools then. */
export async function* streamLocal(
  endpoint: LocalEndpoint,
  request: ChatRequest,
  signal?: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const { first, events } = await inItsWay(endpoint, request, async body => {
    const streamed = { ...body, stream: true, stream_options: { include_usage: true } }
    const events = postStream(endpoint, { path: '/v1/chat/completions', body: streamed, signal })
    return { first: await events.next(), events }
  })
  yield* parseChatStream(startingWith(first, events))
}

/** What the model would write between two texts. Not every model can. */
export async function fillIn(endpoint: LocalEndpoint, body: object, signal?: AbortSignal): Promise<string> {
  return textIn(await postWhole(endpoint, { path: '/infill', body, signal }), 'content')
}

/** Sends a request in the form that this model takes, which its refusals may first have to tell. */
async function inItsWay<Answer>(
  endpoint: LocalEndpoint,
  { messages, tools = [], mayRepeat = false, ...others }: ChatRequest,
  send: (body: Readonly<Record<string, unknown>> & Pick<ChatRequest, 'messages'>) => Promise<Answer>,
): Promise<Answer> {
  const habits = habitsOf(endpoint)
  const hasSteps = messages.some(message => message.role === 'assistant' && message.tool_calls)
  if (hasSteps) habits.leftOut ??= await leftOutBy(endpoint)
  const told = habits.leftOut ? stepsAsText(messages, habits.leftOut) : messages
  const looser = looserTools(tools, habits.looseTools)
  let loose = habits.looseTools
  let refusal: unknown
  let failures = 0
  for (;;) {
    // Somebody else may learn the same of this model meanwhile.
    const { takesTurns } = habits
    try {
      const answer = await send({
        model: endpoint.model,
        ...others,
        ...(!mayRepeat && REPEAT_GUARD),
        messages: takesTurns ? inTurns(told) : told,
        ...(tools.length > 0 && {
          tools: toChatTools(tools, loose),
          tool_choice: 'auto',
          // So that approvals and checks come one by one.
          parallel_tool_calls: false,
        }),
      })
      if (refusal) habits.looseTools = loose
      return answer
    } catch (error) {
      if (isSchemaRefusal(error)) {
        refusal ??= error
        const next = looser.next()
        if (next.done) throw refusal
        loose = next.value
      } else if (isTurnsRefusal(error) && !takesTurns) habits.takesTurns = true
      else if (!mayComeOutBetter(error) || ++failures === MOST_FAILURES) throw error
    }
  }
}

async function* startingWith<Item>(
  first: IteratorResult<Item>,
  others: AsyncGenerator<Item>,
): AsyncGenerator<Item> {
  try {
    if (first.done) return
    yield first.value
    yield* others
  } finally {
    await others.return(undefined)
  }
}

/** Reads the events of a streamed chat completion. */
export async function* parseChatStream(events: AsyncIterable<JsonRecord>): AsyncGenerator<AnswerPiece> {
  let finish: unknown
  let usage: AnswerUsage | null = null
  for await (const event of events) {
    for (const choice of recordsIn(event, 'choices')) {
      const delta = recordIn(choice, 'delta')
      const content = textIn(delta, 'content')
      const reasoning = textIn(delta, 'reasoning_content')
      if (content || reasoning)
        yield { type: 'delta', ...(content && { content }), ...(reasoning && { reasoning }) }
      finish = choice.finish_reason ?? finish
    }
    usage = usageIn(event) ?? usage
  }
  yield { type: 'done', stopReason: whyStopped(finish, false), usage }
}
