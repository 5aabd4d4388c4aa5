import type { ToolDescriptor } from '../../tools/contract.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'

/**
 * Whether a call rests on what earlier ones of its turn were to bring, though the model hasn't read yet what became of
 * them. Each step with a file is checked by itself, so files can be read, written and deleted several at once.
 */
export function isAhead(engine: EngineContext, call: ToolCall): boolean {
  const toolOf = ({ tool }: ToolCall) => engine.registry.resolve(tool)?.tool
  const tool = toolOf(call)
  const isEnd = ENDS.includes(call.tool)
  if (!tool || (!isEnd && (tool.readOnly || tool.category === 'files'))) return false
  const earlier = engine.store
    .listTurnCalls(call.taskId, call.messageSeq)
    .filter(({ seq }) => seq < call.seq)
    .map(toolOf)
  return earlier.some(isEnd ? isStep : acts)
}

/** They tell the user how things are. */
const ENDS: readonly string[] = ['task_complete', 'task_ask_user']

function isStep(tool: ToolDescriptor | undefined): boolean {
  return tool?.category !== 'task'
}

function acts(tool: ToolDescriptor | undefined): boolean {
  return tool?.readOnly === false
}
