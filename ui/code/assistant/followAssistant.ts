import type { CodeAiEvent } from '../../../src/shared/bridge/index.ts'
import { type FollowedAnswer, followAnswer } from '../../store/followAnswer.ts'

/** Sends a request to the assistant and hands on what comes of it, in order. */
export function followAssistant(
  request: () => Promise<{ readonly chatId: string }>,
  onEvent: (event: CodeAiEvent) => void,
): FollowedAnswer {
  return followAnswer<CodeAiEvent>({
    request: async () => (await request()).chatId,
    read: sent => (sent.type === 'code.ai' ? [sent.event.chatId, sent.event] : null),
    onPiece: onEvent,
    cancel: chatId => velmora.code('cancel', { chatId }),
  })
}
