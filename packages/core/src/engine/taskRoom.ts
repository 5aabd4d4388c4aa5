import type { ModelProvider } from '../agent/contract.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'

/** In tokens, for a model that doesn't say. */
export const USUAL_CONTEXT = 200_000
/** Of Velmora's own texts. */
export const CHARS_PER_TOKEN = 4
/** Of what is said and read, in most languages. What the model refuses as too long is shortened further. */
const CHARS_PER_TOKEN_READ = 3.5

/** In characters. Tools that leave less are no reason to show nothing. */
const LEAST_ROOM = 4_000

/** How many characters of a task its model takes in at once, beside the prompt, the tools and an answer. */
export function taskRoom(
  { options }: Pick<EngineContext, 'options'>,
  { context = USUAL_CONTEXT }: Pick<ModelProvider, 'context'>,
  task: Pick<Task, 'systemPrompt' | 'toolSpecs'>,
): number {
  const answer = Math.min(options.maxTokensPerStep, context / 4)
  return Math.max(LEAST_ROOM, (context - answer - tokensBeside(task)) * CHARS_PER_TOKEN_READ)
}

/** Of the prompt and the tools, which come with each request. */
export function tokensBeside({ systemPrompt, toolSpecs }: Pick<Task, 'systemPrompt' | 'toolSpecs'>): number {
  return JSON.stringify([systemPrompt, toolSpecs]).length / CHARS_PER_TOKEN
}
