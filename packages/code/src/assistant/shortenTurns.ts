import { makeRoom, type Way } from '@velmora/core'
import {
  CHARACTERS_PER_TOKEN,
  type CodeTurn,
  textOfUser,
  tokensOf,
  type UserTurn,
} from '../models/conversation.ts'
import { clip3 } from './clip.ts'

/** First a bit of everything stays, then only what it was about. */
const FIRST = 300
const LENGTHS = [FIRST, 80]
/** What is hardly longer than its beginning stays whole. */
const SLACK = 100
const NOTE = '… (shortened to save room)'

/** A question, or an answer with what its tools gave. */
interface Part {
  readonly turns: readonly CodeTurn[]
  /** It belongs to an earlier question than the last one. */
  readonly isOver: boolean
}

/** What the model has not read yet, also beside the last question, keeps as much as fits. */
const WAYS: readonly Way<Part>[] = [
  ...LENGTHS.map((length): Way<Part> => ({ of: 'earlier', shorten: part => brief(part, length) })),
  { of: 'earlier', shorten: onlyWords },
  { of: 'earlier', shorten: part => (part.isOver ? { ...part, turns: [] } : part) },
  { of: 'latest', shorten: (part, excess) => fit(part, excess * CHARACTERS_PER_TOKEN) },
]

/**
 * Shortens a conversation to a number of tokens, from its oldest turns on: first what tools gave and were given, and
 * the files beside a question, then all of that; whole questions go last, with their answers. The last question stays,
 * with what was said about it. `shortened` hears of each file whose text the conversation no longer holds.
 */
export function shortenTurns(turns: CodeTurn[], room: number, shortened: (path: string) => void): void {
  const before = partsOf(turns)
  const parts = [...before]
  makeRoom(parts, room, part => sizeOfAll(part.turns), WAYS)
  for (const [index, part] of parts.entries()) {
    const kept = part.turns.flatMap(filesOf)
    for (const path of before[index]?.turns.flatMap(filesOf) ?? []) if (!kept.includes(path)) shortened(path)
  }
  const left = parts.flatMap(part => part.turns)
  // An answer whose question has gone would come first.
  const first = left.findIndex(({ role }) => role === 'user')
  turns.splice(0, turns.length, ...joined(left.slice(Math.max(0, first))))
}

function partsOf(turns: readonly CodeTurn[]): readonly Part[] {
  const begins = [...turns.keys()].filter(index => index === 0 || turns[index]?.role !== 'tool')
  const question = turns.findLastIndex(({ role }) => role === 'user')
  return begins.map((begin, index) => ({
    turns: turns.slice(begin, begins[index + 1]),
    isOver: begin < question,
  }))
}

/** Words that were said one after the other, in one turn: many models take no two. */
function joined(turns: readonly CodeTurn[]): readonly CodeTurn[] {
  const made: CodeTurn[] = []
  for (const turn of turns) {
    const last = made.at(-1)
    if (turn.role !== 'assistant' || last?.role !== 'assistant') made.push(turn)
    else made[made.length - 1] = { ...turn, content: `${last.content}\n\n${turn.content}`.trim() }
  }
  return made
}

/** In tokens, as far as that can be told. */
export function sizeOfAll(turns: readonly CodeTurn[]): number {
  return turns.reduce((sum, turn) => sum + sizeOf(turn), 0)
}

function sizeOf(turn: CodeTurn): number {
  if (turn.role === 'user') return tokensOf(textOfUser(turn))
  const calls = turn.role === 'assistant' && turn.calls?.length ? JSON.stringify(turn.calls) : ''
  return tokensOf(turn.content + calls)
}

function filesOf(turn: CodeTurn): readonly string[] {
  const shown = turn.role === 'user' ? (turn.context ?? []) : turn.role === 'tool' ? [turn] : []
  return shown.flatMap(({ shows }) => shows ?? [])
}

function brief(part: Part, length: number): Part {
  const turns = part.turns.map(turn => shorten(turn, length))
  if (turns.every((turn, index) => turn === part.turns[index])) return part
  // What the model has written itself stands in its call, before the tool's answer.
  const isCallShort = turns[0] !== part.turns[0] && turns[0]?.role === 'assistant'
  return { ...part, turns: isCallShort ? turns.map(withoutFile) : turns }
}

function withoutFile(turn: CodeTurn): CodeTurn {
  if (turn.role !== 'tool') return turn
  const { shows, ...result } = turn
  return result
}

function onlyWords(part: Part): Part {
  const [answer] = part.turns
  if (answer?.role !== 'assistant' || !answer.calls?.length) return part
  return { ...part, turns: answer.content ? [{ role: 'assistant', content: answer.content }] : [] }
}

function fit(part: Part, excess: number): Part {
  let left = excess
  const turns = part.turns.map(turn => {
    if (turn.role === 'assistant' || left <= 0) return turn
    const fitting = turn.content.length - left - NOTE.length
    const short =
      turn.role === 'user' ? clipFiles(turn, left) : shorten(turn, Math.max(FIRST, Math.floor(fitting)))
    left -= (sizeOf(turn) - sizeOf(short)) * CHARACTERS_PER_TOKEN
    return short
  })
  return { ...part, turns }
}

/** The longest files beside a question lose their middle, until there are so many characters fewer. */
function clipFiles(turn: UserTurn, excess: number): UserTurn {
  const { context = [] } = turn
  const files = context.filter(({ kind }) => kind === 'file')
  const all = files.reduce((sum, { text }) => sum + text.length, 0)
  const share = Math.max(FIRST, Math.floor((all - excess) / files.length))
  return {
    ...turn,
    context: context.map(part => {
      const isLong = part.kind === 'file' && part.text.length > share
      return isLong ? { kind: part.kind, text: clip3(part.text, share) } : part
    }),
  }
}

function shorten(turn: CodeTurn, length: number): CodeTurn {
  switch (turn.role) {
    case 'user': {
      const { context = [] } = turn
      // Files can be read again.
      const kept = context.filter(
        ({ kind }) => kind === 'present' || (kind === 'project' && length === FIRST),
      )
      return kept.length === context.length ? turn : { ...turn, context: kept }
    }
    case 'assistant': {
      const { calls = [] } = turn
      const isLong = (value: unknown) => typeof value === 'string' && value.length > length + SLACK
      if (!calls.some(({ args }) => Object.values(args).some(isLong))) return turn
      const short = (value: string) => `${value.slice(0, length)}${NOTE}`
      return {
        ...turn,
        calls: calls.map(({ args, ...call }) => {
          const kept = Object.entries(args).map(([name, value]) => {
            return [name, typeof value === 'string' && isLong(value) ? short(value) : value]
          })
          return { ...call, args: Object.fromEntries(kept) }
        }),
      }
    }
    case 'tool': {
      const { shows, ...result } = turn
      const { name, content } = turn
      if (content.length <= length + SLACK) return turn
      // A file is known by its beginning, and what came of a command stands at the end.
      const kept =
        name === 'run_command'
          ? `${content.slice(0, content.indexOf('\n') + 1)}${NOTE}\n${content.slice(-length)}`
          : `${content.slice(0, length)}\n${NOTE}`
      return { ...result, content: kept }
    }
  }
}
