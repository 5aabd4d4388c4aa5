import type { TryChatEvent } from '../../src/shared/bridge/index.ts'

/** What the try-out chat shows of one answer. */
export interface TryAnswer {
  readonly text: string
  readonly reasoning: string
  readonly done: boolean
  readonly ms: number
  /** Null when the model didn't count them. */
  readonly tokens: number | null
  readonly error: string | null
  readonly finish: Extract<TryChatEvent, { t: 'done' }>['finish'] | null
}

export const NEW_ANSWER: TryAnswer = {
  text: '',
  reasoning: '',
  done: false,
  ms: 0,
  tokens: null,
  error: null,
  finish: null,
}

export function followTryAnswer(answer: TryAnswer, event: TryChatEvent): TryAnswer {
  switch (event.t) {
    case 'delta':
      return {
        ...answer,
        text: answer.text + (event.content ?? ''),
        reasoning: answer.reasoning + (event.reasoning ?? ''),
      }
    case 'done': {
      const { ms, usage, finish } = event
      return { ...answer, done: true, ms, tokens: usage?.completionTokens ?? null, finish }
    }
    case 'error':
      return { ...answer, done: true, error: event.message }
  }
}

/** How a finished answer ended, and how fast it was. */
export function tryAnswerHint({ text, finish, tokens, ms }: TryAnswer): string {
  if (text.trim() === '' && finish !== 'cancelled') return NO_ANSWER[finish ?? 'stop']
  const end = ENDS[finish ?? 'stop']
  if (tokens === null || ms <= 0) return end.trim()
  const seconds = ms / 1000
  const rate = (tokens / seconds).toFixed(1)
  return `${end}${tokens} tokens in ${seconds.toFixed(1)} s (${rate} tok/s), on this computer.`
}

const ENDS = { stop: '', cancelled: 'Stopped. ', length: 'Cut off at the length limit. ' }
const NO_ANSWER = {
  stop: 'The model gave no answer. Ask again, or load another model.',
  length: 'The model only thought until the length limit. Ask again, or load another model.',
}
