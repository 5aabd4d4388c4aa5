import type { AppEvent } from '../../src/shared/bridge/index.ts'
import { appStore } from './useAppStore.ts'

const MAX_EARLY = 500

/** One piece of an answer; "done" or "error" is the last. */
interface AnswerPiece {
  readonly t: string
}

type AddressedPiece<Piece> = readonly [answerId: string, piece: Piece]

export interface FollowedAnswer {
  /** The answer's id; fails when the request was refused. */
  readonly started: Promise<string>
  /** Ends the answer, also one whose id isn't known yet. */
  cancel(): void
}

/**
 * Sends a request whose answer comes as events, and hands them on in order. The first ones can arrive before the
 * reply that tells the answer's id, so they are kept until then.
 */
export function followAnswer<Piece extends AnswerPiece>(answer: {
  /** Resolves to the answer's id. */
  readonly request: () => Promise<string>
  /** The piece of such an answer that an event brings, if it does, after that answer's id. */
  readonly read: (event: AppEvent) => AddressedPiece<Piece> | null
  readonly onPiece: (piece: Piece) => void
  readonly cancel: (id: string) => Promise<unknown>
}): FollowedAnswer {
  let id: string | null = null
  let cancelled = false
  let ended = false
  let early: AddressedPiece<Piece>[] = []
  const take = ([to, piece]: AddressedPiece<Piece>) => {
    if (to !== id) return
    if (piece.t === 'done' || piece.t === 'error') leave()
    answer.onPiece(piece)
  }
  const off = appStore.onAppEvent(event => {
    const piece = answer.read(event)
    if (!piece) return
    if (id !== null) return take(piece)
    early.push(piece)
    if (early.length > MAX_EARLY) early.shift()
  })
  const leave = () => {
    ended = true
    off()
  }
  // It may just have ended by itself.
  const end = (started: string) => answer.cancel(started).catch(() => {})
  const start = async () => {
    try {
      id = await answer.request()
    } catch (error) {
      leave()
      throw error
    }
    early.forEach(take)
    early = []
    if (cancelled && !ended) end(id)
    return id
  }
  return {
    started: start(),
    cancel() {
      cancelled = true
      if (id !== null && !ended) end(id)
    },
  }
}
