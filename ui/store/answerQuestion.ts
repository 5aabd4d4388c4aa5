import type { OpenQuestion } from '../../src/shared/bridge/index.ts'
import { appStore } from './useAppStore.ts'

/** Answers an agent's question, which is over from then on: what the user writes next is no answer to it. */
export async function answerQuestion(
  { taskId, toolCallId }: Pick<OpenQuestion, 'taskId' | 'toolCallId'>,
  answer: string,
  isNoSecret = false,
): Promise<void> {
  await velmora.answerClarification(taskId, answer, isNoSecret)
  appStore.endQuestion(toolCallId)
}
