import type { ToolResult } from '../../tools/contract.ts'
import { advised } from '../../tools/problem.ts'
import { contentToText, formatToolResult } from '../../tools/resultText.ts'
import { factIn } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { finishCall } from './finishCall.ts'
import type { JudgedCall } from './judgeCall.ts'

/** Stores what a tool gave, free of secrets, as the model will read it, and counts the call. */
export function recordResult(
  engine: EngineContext,
  { task, call, tool }: JudgedCall,
  given: ToolResult,
): void {
  const result = call.isPartlyDone ? withFirstPart(given) : given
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

/** A tool that no longer knows what it did first, as after a restart, says that nothing of the step was done. */
function withFirstPart(result: ToolResult): ToolResult {
  if (result.ok || result.sideEffect !== 'none') return result
  const why = factIn({ error: result.error ?? '', advice: result.advice ?? null })
  const fact = `${why} That is so for the rest: what had been agreed to before was done.`.trim()
  const next = 'Do not repeat the step: see how things are, and do only what is missing.'
  return { ...result, ...advised(fact, next) }
}
