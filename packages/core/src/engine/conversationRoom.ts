import type { ModelProvider } from '../agent/contract.ts'
import { withPictures } from '../agent/latestPictures.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'

type Fixed = Pick<Task, 'systemPrompt' | 'toolSpecs'>

/** How many characters of its conversation a task can begin with. The other half is for the task itself. */
export function conversationRoom(engine: EngineContext, model: ModelProvider, fixed: Fixed): number {
  return Math.max(0, roomBeside(engine, model, fixed) / 2)
}

/** How many characters a model can still take in of a task that it works on. */
export function roomLeft(engine: EngineContext, model: ModelProvider, task: Task): number {
  // Pictures are long as text, but take little room.
  const told = engine.store.listMessages(task.id).map(({ message: { content } }) => {
    return JSON.stringify(Array.isArray(content) ? withPictures(content, false) : content).length
  })
  return Math.max(0, roomBeside(engine, model, task) - told.reduce((sum, length) => sum + length, 0))
}

/** In tokens, for a model that doesn't say. */
const USUAL_CONTEXT = 200_000
/** Of Velmora's own texts. */
const CHARS_PER_TOKEN = 4
/** Of what was said, in whatever language: better too little than a request that the model refuses. */
const LEAST_CHARS_PER_TOKEN = 3

/** What the prompt, the tools and the answer leave, in characters. */
function roomBeside(
  { options }: EngineContext,
  { context = USUAL_CONTEXT }: ModelProvider,
  { systemPrompt, toolSpecs }: Fixed,
): number {
  const answer = Math.min(options.maxTokensPerStep, context / 4)
  const fixed = JSON.stringify([systemPrompt, toolSpecs]).length / CHARS_PER_TOKEN
  return (context - answer - fixed) * LEAST_CHARS_PER_TOKEN
}
