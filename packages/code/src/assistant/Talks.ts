import type { CodeTurn } from '../models/conversation.ts'
import type { ChatMessage } from '../types/index.ts'
import { Talk } from './Talk.ts'

/** More answers than these back, a conversation is known by its words alone. */
const MAX_KEPT = 24

/** The conversations as they stood after each answer, so that the next question finds what was done. */
export class Talks {
  readonly #kept = new Map<string, { readonly talk: Talk; readonly root: string }>()

  /** The conversation that these messages tell, from its latest answer that is known in full. */
  goOn(messages: readonly ChatMessage[], root: string): Talk {
    const known = ({ chatId = '' }: ChatMessage) => {
      const kept = this.#kept.get(chatId)
      return kept?.root === root ? kept.talk : undefined
    }
    const last = messages.findLastIndex(known)
    const answer = messages[last]
    const talk = new Talk(answer && known(answer))
    for (const message of messages.slice(last + 1)) add(talk.turns, message)
    return talk
  }

  keep(chatId: string, talk: Talk, root: string): void {
    this.#kept.set(chatId, { talk, root })
    const [oldest] = this.#kept.keys()
    if (this.#kept.size > MAX_KEPT && oldest !== undefined) this.#kept.delete(oldest)
  }
}

/**
 * Keeps the conversation one that every model takes: it begins with the user, whose turns alternate with the model's.
 * After a failed answer they don't, and many models refuse that.
 */
function add(turns: CodeTurn[], { role, content }: ChatMessage): void {
  const last = turns.at(-1)
  if (content === '' || (!last && role === 'assistant')) return
  if (last?.role === role) turns[turns.length - 1] = { ...last, content: `${last.content}\n\n${content}` }
  else turns.push({ role, content })
}
