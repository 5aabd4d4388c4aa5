import { EARLIER_HEADER, REQUEST_LIMIT } from '@velmora/core/types'
import { cleanTitle } from '../../src/shared/title.ts'

export const FOLLOW_UP_HISTORY_LIMIT = 6000
const FOLLOW_UP_LIMIT = REQUEST_LIMIT - 100
/** What the user may write to go on from a task; the rest of the request is for what was said before. */
export const FOLLOW_UP_TEXT_LIMIT = REQUEST_LIMIT - 2000

export interface EarlierTurn {
  readonly who: 'you' | 'velmora'
  readonly text: string
}

const PREFIXES = { you: 'You: ', velmora: 'Velmora: ' } as const
const TURN_START = /\n(?=You: |Velmora: )/

/** The conversation that a follow-up task carries along in its request. */
export function parseEarlierTurns(intent: string): readonly EarlierTurn[] {
  const start = intent.indexOf(EARLIER_HEADER)
  if (start < 0) return []
  return intent
    .slice(start + EARLIER_HEADER.length)
    .split(TURN_START)
    .flatMap((piece): readonly EarlierTurn[] => {
      for (const who of ['you', 'velmora'] as const) {
        if (piece.startsWith(PREFIXES[who])) return [{ who, text: piece.slice(PREFIXES[who].length).trim() }]
      }
      return []
    })
}

/** The request of a follow-up task: the new text, then as much of the conversation so far as fits. */
export function buildFollowUpIntent(
  request: string,
  previousIntent: string,
  previousAnswer?: string | null,
): string {
  const turns: EarlierTurn[] = [
    ...parseEarlierTurns(previousIntent),
    { who: 'you', text: cleanTitle(previousIntent) },
  ]
  if (previousAnswer) turns.push({ who: 'velmora', text: previousAnswer.trim() })
  const lines = turns.map(turn => PREFIXES[turn.who] + asOneTurn(turn.text))
  const opening = `${request.trim()}\n\n${EARLIER_HEADER}`
  // A long request leaves less room, and what was said last matters most.
  const room = Math.max(0, Math.min(FOLLOW_UP_HISTORY_LIMIT, FOLLOW_UP_LIMIT - opening.length - 1))
  while (lines.length > 1 && lines.join('\n').length > room) lines.shift()
  const all = lines.join('\n')
  // A single turn that is too long keeps its end, of which no line may pass for a turn of its own.
  const history = all.length > room ? asOneTurn(`\n${all.slice(all.length - room)}`) : `\n${all}`
  return (opening + history).slice(0, FOLLOW_UP_LIMIT)
}

/**
 * An answer may quote a web page. A line in it that begins like a turn would speak with the user's voice in the
 * next task; a blank before that line keeps it part of the answer.
 */
function asOneTurn(text: string): string {
  return text.split(TURN_START).join('\n ')
}
