import { digestOf, newId } from '@velmora/ground'
import type { ModelStep, ModelToolCall, ModelUsage } from '../agent/contract.ts'
import { roundUsd } from '../budget/pricing.ts'
import { idempotencyKey } from '../tools/describeAction.ts'
import type { TaskUsage } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { endedCall, truncated } from './calls/callEndings.ts'
import type { EngineContext } from './EngineContext.ts'

/**
 * Stores one step of the model with its cost and the calls that it proposes, and gives their ids. All of it or
 * nothing: a stored message whose calls are missing would never get their results.
 */
export function recordStep(engine: EngineContext, taskId: string, step: ModelStep): string[] {
  return engine.atomic(() => {
    const messageSeq = engine.store.appendMessage(taskId, step.assistant)
    recordUsage(engine, taskId, step.usage, 1)
    for (const text of step.progress.filter(text => text.trim())) {
      engine.event(taskId, 'agent.progress', { message: text })
    }
    if (step.text.trim()) engine.event(taskId, 'agent.message', { message: step.text })
    const { costUsd, model, inputTokens, outputTokens } = step.usage
    engine.event(taskId, 'usage', { costUsd, model, inputTokens, outputTokens })
    engine.emitTask(taskId)
    return insertCalls(engine, taskId, messageSeq, step)
  })
}

/** Without steps, of an answer that broke off. */
export function recordUsage(engine: EngineContext, taskId: string, step: ModelUsage, steps: 0 | 1): void {
  const { costUsd, ...detail } = step
  const { agentId, usage } = engine.mustTask(taskId)
  engine.store.updateTask(taskId, { usage: withStep(usage, step, steps) })
  engine.store.addUsage({
    id: newId('use'),
    at: engine.nowIso(),
    taskId,
    agentId,
    category: 'model',
    amountUsd: costUsd,
    detail,
  })
}

function withStep(usage: TaskUsage, step: ModelUsage, steps: number): TaskUsage {
  return {
    ...usage,
    costUsd: roundUsd(usage.costUsd + step.costUsd),
    inputTokens: usage.inputTokens + step.inputTokens,
    outputTokens: usage.outputTokens + step.outputTokens,
    cacheReadTokens: usage.cacheReadTokens + step.cacheReadTokens,
    cacheWriteTokens: usage.cacheWriteTokens + step.cacheWriteTokens,
    modelCalls: usage.modelCalls + steps,
  }
}

function insertCalls(
  engine: EngineContext,
  taskId: string,
  messageSeq: number,
  { toolCalls, stopReason }: ModelStep,
): string[] {
  const isCut = stopReason === 'max_tokens' || stopReason === 'refusal'
  return toolCalls.map(call => insertCall(engine, taskId, messageSeq, call, isCut))
}

function insertCall(
  engine: EngineContext,
  taskId: string,
  messageSeq: number,
  { id: modelCallId, name: tool, input }: ModelToolCall,
  isCut: boolean,
): string {
  const id = newId('tc')
  const seq = engine.store.nextToolCallSeq(taskId)
  const toolCall: ToolCall = {
    id,
    taskId,
    seq,
    modelCallId,
    messageSeq,
    tool,
    input: input ?? {},
    action: null,
    decision: null,
    approvalId: null,
    idempotencyKey: idempotencyKey(taskId, seq, digestOf(input ?? null)),
    state: 'proposed',
    attempt: 0,
    resultText: null,
    resultData: null,
    error: null,
    advice: null,
    verification: null,
    startedAt: null,
    endedAt: null,
    ...(isCut && endedCall(id, truncated(tool), engine.nowIso())),
  }
  engine.store.insertToolCall(toolCall)
  engine.event(taskId, 'tool.proposed', { toolCallId: id, tool, input: toolCall.input })
  engine.emit({ type: 'toolcall.updated', toolCall })
  return id
}
