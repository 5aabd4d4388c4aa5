import type { ToolResult } from '../../tools/contract.ts'
import { contentToText, formatToolResult } from '../../tools/resultText.ts'
import type { EngineContext } from '../EngineContext.ts'
import { finishCall } from './finishCall.ts'
import type { JudgedCall } from './judgeCall.ts'

/** Stores what a tool gave, free of secrets, as the model will read it, and counts the call. */
export function recordResult(
  engine: EngineContext,
  { task, call, tool }: JudgedCall,
  result: ToolResult,
): void {
  const parts = formatToolResult(call.id, tool.name, result, engine.options.resultMaxChars)
  const images = parts.filter(part => part.type === 'image')
  if (images.length > 0) engine.resultImages.set(call.id, { taskId: task.id, images })

  const state = result.ok ? 'succeeded' : result.sideEffect === 'unknown' ? 'uncertain' : 'failed'
  const text = contentToText(parts.filter(part => part.type === 'text'))
  const verification = result.verification ?? null
  finishCall(engine, call, state, text, {
    resultData: result.data ?? null,
    error: result.error ?? null,
    advice: result.advice ?? null,
    verification,
    ...(result.signedInOn && { signedInOn: result.signedInOn }),
  })
  const { usage } = engine.mustTask(task.id)
  engine.updateTask(task.id, { usage: { ...usage, toolCalls: usage.toolCalls + 1 } })
  if (verification) engine.event(task.id, 'verification', { toolCallId: call.id, ...verification })
}
