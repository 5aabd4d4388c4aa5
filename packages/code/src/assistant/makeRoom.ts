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

/**
 * Shortens a conversation to a number of tokens, from its oldest turns on: first what tools gave and were given, and
 * the files beside a question; then whole steps go, and whole questions with their answers. The last question stays.
 * What the model has not read yet, also beside that question, is shortened last, and keeps as much as fits. `shortened`
 * hears of each file whose text the conversation no longer holds.
 */
export function makeRoom(turns: CodeTurn[], room: number, shortened: (path: string) => void): void {
  let size = sizeOfAll(turns)
  const isFull = () => size > room
  const replace = (index: number, count: number, ...by: readonly CodeTurn[]) => {
    const kept = by.flatMap(filesOf)
    for (const path of filesIn(turns, index, count)) if (!kept.includes(path)) shortened(path)
    size -= sizeOfAll(turns.splice(index, count, ...by)) - sizeOfAll(by)
  }
  const read = () => turns.findLastIndex(({ role }) => role === 'assistant')

  for (const length of LENGTHS)
    for (let index = 0; index < read() && isFull(); index++) {
      const turn = turns[index]
      const short = turn && shorten(turn, length)
      if (short && short !== turn) replace(index, 1, short)
    }
  while (isFull()) {
    const oldest = oldestStep(turns, read())
    if (!oldest) break
    replace(oldest.from, oldest.to - oldest.from)
  }
  for (let index = read() + 1; index < turns.length && isFull(); index++) {
    const turn = turns[index]
    const excess = (size - room) * CHARACTERS_PER_TOKEN
    if (turn?.role === 'user') replace(index, 1, clipFiles(turn, excess))
    if (turn?.role !== 'tool') continue
    const fitting = turn.content.length - excess - NOTE.length
    const short = shorten(turn, Math.max(FIRST, Math.floor(fitting)))
    if (short !== turn) replace(index, 1, short)
  }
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

/** The files that these turns show. What the model has written itself stands in its call, before the tool's answer. */
function filesIn(turns: readonly CodeTurn[], from: number, count: number): readonly string[] {
  const next = turns.findIndex(({ role }, index) => index >= from + count && role !== 'tool')
  const isCall = turns[from + count - 1]?.role === 'assistant'
  const told = turns.slice(from, isCall ? (next < 0 ? turns.length : next) : from + count)
  return told.flatMap(filesOf)
}

function filesOf(turn: CodeTurn): readonly string[] {
  const shown = turn.role === 'user' ? (turn.context ?? []) : turn.role === 'tool' ? [turn] : []
  return shown.flatMap(({ shows }) => shows ?? [])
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

/** The oldest answer with what its tools gave; or the oldest question, once nothing but text has come of it. */
function oldestStep(
  turns: readonly CodeTurn[],
  read: number,
): { readonly from: number; readonly to: number } | undefined {
  const next = turns.findIndex(({ role }, index) => index > 0 && role === 'user')
  const end = next < 0 ? read : next
  const from = turns.findIndex(turn => turn.role === 'assistant' && turn.calls?.length)
  if (from >= 0 && from < end) {
    const after = turns.findIndex(({ role }, index) => index > from && role !== 'tool')
    return { from, to: after < 0 ? turns.length : after }
  }
  return next < 0 ? undefined : { from: 0, to: next }
}
