import { type CodeTurn, textOfUser } from './conversation.ts'

/** The conversation as llama.cpp's server takes it. */
export function openaiMessages(system: string, turns: readonly CodeTurn[]): readonly object[] {
  return [{ role: 'system', content: system }, ...turns.map(openaiMessage)]
}

function openaiMessage(turn: CodeTurn): object {
  switch (turn.role) {
    case 'user':
      return { role: 'user', content: textOfUser(turn) }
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

interface Message {
  readonly role: 'user' | 'assistant'
  readonly content: object[]
}

/** What Anthropic keeps of a request, so that the next step doesn't pay for the same beginning again. */
const CACHED = { cache_control: { type: 'ephemeral' } }

export function anthropicConversation(system: string, turns: readonly CodeTurn[]) {
  return {
    system: [{ type: 'text', text: system, ...CACHED }],
    messages: anthropicMessages(turns),
    ...CACHED,
  }
}

/**
 * The conversation as Anthropic takes it. Neighbours of one role become one message, so that all results of a step
 * answer it together.
 */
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
      return [{ type: 'text', text: textOfUser(turn) }]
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
