import type { ChatMessage } from './chatMessages.ts'

/** A conversation for models that only take it in turns: each thing that the user said is answered before the next one. */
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
