import { blockMessages, type TranscriptMessage } from '@velmora/core'
import { type CodeTurn, type ToolTurn, textOfUser } from './conversation.ts'
import { hiddenSecrets } from './HiddenSecrets.ts'

/** The conversation as models are given it, without its secrets. All results of one step answer it together. */
export function messagesOf(turns: readonly CodeTurn[]): readonly TranscriptMessage[] {
  return turns.flatMap((turn, i): TranscriptMessage[] => {
    if (turn.role === 'user') return [blockMessages.userMessage(hidden(turn, textOfUser(turn)))]
    if (turn.role === 'assistant') {
      const { content, calls = [] } = turn
      const blocks = calls.map(({ id, name, args }) => ({ type: 'tool_use', id, name, input: args }))
      return [{ role: 'assistant', content: [{ type: 'text', text: hidden(turn, content) }, ...blocks] }]
    }
    return turns[i - 1]?.role === 'tool' ? [] : [blockMessages.toolResultsMessage(resultsFrom(turns, i))]
  })
}

function resultsFrom(turns: readonly CodeTurn[], start: number) {
  const end = turns.findIndex(({ role }, i) => i > start && role !== 'tool')
  return turns
    .slice(start, end < 0 ? turns.length : end)
    .filter((turn): turn is ToolTurn => turn.role === 'tool')
    .map(turn => {
      const text = hidden(turn, turn.content)
      return { modelCallId: turn.callId, isError: false, content: [{ type: 'text', text } as const] }
    })
}

/** Each request carries the whole conversation, but each turn is searched once. */
function hidden(turn: CodeTurn, text: string): string {
  const known = HIDDEN.get(turn) ?? hiddenSecrets.hide(text)
  HIDDEN.set(turn, known)
  return known
}

const HIDDEN = new WeakMap<CodeTurn, string>()
