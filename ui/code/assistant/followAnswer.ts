import type { CodeAiEvent } from '../../../src/shared/bridge/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { ignoreFailure } from '../ignoreFailure.ts'

const MAX_EARLY = 500

export interface FollowedAnswer {
  /** The request's id; fails when the request was refused. */
  readonly started: Promise<string>
  /** Ends the request, also one whose id isn't known yet. */
  cancel(): void
}

/**
 * Sends a request to the assistant and hands on what comes of it, in order. The first events can arrive before the
 * answer that tells which are ours, so they are kept until then.
 */
export function followAnswer(
  request: () => Promise<{ readonly chatId: string }>,
  onEvent: (event: CodeAiEvent) => void,
): FollowedAnswer {
  let id: string | null = null
  let cancelled = false
  let early: readonly CodeAiEvent[] = []
  const take = (event: CodeAiEvent) => {
    if (event.chatId !== id) return
    if (event.t === 'done' || event.t === 'error') off()
    onEvent(event)
  }
  const off = appStore.onAppEvent(event => {
    if (event.type !== 'code.ai') return
    if (id === null) early = [...early.slice(1 - MAX_EARLY), event.event]
    else take(event.event)
  })
  const start = async () => {
    try {
      const { chatId } = await request()
      id = chatId
      early.forEach(take)
      if (cancelled) ignoreFailure(velmora.code('cancel', { chatId }))
      return chatId
    } catch (error) {
      off()
      throw error
    }
  }
  const started = start()
  return {
    started,
    cancel() {
      cancelled = true
      if (id !== null) ignoreFailure(velmora.code('cancel', { chatId: id }))
    },
  }
}
