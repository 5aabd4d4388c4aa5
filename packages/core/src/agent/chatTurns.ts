import type { ChatMessage } from './chatMessages.ts'
import { LocalModelError } from './localErrors.ts'

/** Some models only take conversations in which user and assistant take turns; calls and their results don't count. */
export function isTurnsRefusal(error: unknown): boolean {
  return error instanceof LocalModelError && error.message.includes('roles must alternate')
}

/** A conversation for such models: the assistant answers each thing that the user said before the next one. */
export function inTurns(messages: readonly ChatMessage[]): ChatMessage[] {
  let isAnswered = true
  return messages.flatMap(message => {
    if (message.role === 'assistant' && !message.tool_calls) isAnswered = true
    if (message.role !== 'user') return message
    const said: ChatMessage[] = isAnswered ? [message] : [UNDERSTOOD, message]
    isAnswered = false
    return said
  })
}

const UNDERSTOOD: ChatMessage = { role: 'assistant', content: 'Understood.' }
