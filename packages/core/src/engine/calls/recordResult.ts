import type { Redactor } from '@velmora/ground'
import type { ContentPart, ToolResult } from '../../tools/contract.ts'
import { contentToText, formatToolResult } from '../../tools/resultText.ts'
import type { EngineContext } from '../EngineContext.ts'
import { finishCall } from './finishCall.ts'
import type { JudgedCall } from './judgeCall.ts'

/** Stores what a tool gave, as the model will read it, and counts the call. */
export function recordResult(
  engine: EngineContext,
  { task, call, tool }: JudgedCall,
  result: ToolResult,
): void {
  const { redactor, options } = engine
  const clean = withoutSecrets(redactor, result)
  const parts = formatToolResult(call.id, tool.name, clean, options.resultMaxChars)
  const images = parts.filter(part => part.type === 'image')
  if (images.length > 0) engine.resultImages.set(call.id, { taskId: task.id, images })

  const state = result.ok ? 'succeeded' : result.sideEffect === 'unknown' ? 'uncertain' : 'failed'
  const text = redactor.redact(contentToText(parts.filter(part => part.type === 'text')), 'model')
  const verification = result.verification ?? null
  finishCall(engine, call, state, text, {
    resultData: redactor.redactValue(result.data ?? null),
    error: clean.error ?? null,
    verification,
  })
  const { usage } = engine.mustTask(task.id)
  engine.updateTask(task.id, { usage: { ...usage, toolCalls: usage.toolCalls + 1 } })
  if (verification) engine.event(task.id, 'verification', { toolCallId: call.id, ...verification })
}

/** The result text is cut when it is long, and half a secret is no longer recognised; so secrets go first. */
function withoutSecrets(redactor: Redactor, result: ToolResult): ToolResult {
  const clean = (part: ContentPart) =>
    part.type === 'text' ? { ...part, text: redactor.redact(part.text, 'model') } : part
  return {
    ...result,
    content: result.content.map(clean),
    ...(result.error !== undefined && { error: redactor.redact(result.error) }),
  }
}
