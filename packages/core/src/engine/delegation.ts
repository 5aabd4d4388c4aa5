import { messageOf } from '@velmora/ground'
import type { DelegateControl } from '../tools/builtin/task/taskControl.ts'
import { contentToText, formatToolResult } from '../tools/resultText.ts'
import type { Agent } from '../types/agent.ts'
import { briefFrom } from '../types/brief.ts'
import type { Task } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { failed } from './calls/callEndings.ts'
import { finishCall, settleCall } from './calls/finishCall.ts'
import type { JudgedCall } from './calls/judgeCall.ts'
import { createTask } from './createTask.ts'
import type { EngineContext } from './EngineContext.ts'
import { agentName, delegatedTask, subtreeCostUsd } from './family.ts'
import { suspend } from './lifecycle.ts'
import { hasEnded } from './states.ts'
import { waitingForChild } from './taskTexts.ts'

/** The agents that a task may hand work to. */
export function delegationTargets(engine: EngineContext, task: Task, agent: Agent): Agent[] {
  const { canDelegateTo, maxDepth } = agent.delegation
  if (task.depth + 1 > maxDepth) return []
  return canDelegateTo
    .filter(id => id !== agent.id)
    .map(id => engine.store.getAgent(id))
    .filter(target => target !== null)
    .filter(target => target.enabled)
}

/**
 * Creates the task that a delegation call asks for and lets the parent wait for it without a run slot. A refusal
 * is a result that the model reads.
 */
export function startDelegation(
  engine: EngineContext,
  { task: parent, agent, call }: JudgedCall,
  control: DelegateControl,
): 'done' | 'suspended' {
  const refuse = (reason: string, advice?: string) => {
    settleCall(engine, call, { ...failed(advice ? `${reason} ${advice}` : reason), advice })
    return 'done' as const
  }
  const targets = delegationTargets(engine, parent, agent)
  const target = targets.find(({ id }) => id === control.agent)
  if (!target) {
    const available = targets.length > 0 ? `Available: ${targets.map(({ id }) => id).join(', ')}.` : ''
    return refuse(`"${control.agent}" is not a specialist this agent may delegate to.`, available)
  }
  if (!control.goal) return refuse('A delegation needs a goal.')

  let child: Task
  try {
    child = createTask(engine, {
      intent: briefFrom(agent.name, control),
      title: control.goal,
      agentId: target.id,
      parentId: parent.id,
      ...(control.successCriteria.length > 0 && { successCriteria: control.successCriteria }),
      budget: { maxCostUsd: control.budgetUsd ?? target.budget.perRunUsd },
      origin: { kind: 'delegation', parentTaskId: parent.id },
      execution: 'auto',
    })
  } catch (error) {
    return refuse(`The delegation could not start: ${messageOf(error)}`)
  }
  const waiting = engine.updateCall(call.id, {
    state: 'awaiting_subtask',
    resultText: null,
    resultData: { childTaskId: child.id },
  })
  engine.event(parent.id, 'note', {
    toolCallId: call.id,
    childTaskId: child.id,
    message: `Delegated to ${target.name}: ${control.goal}`,
  })
  return collectDelegation(engine, waiting)
}

/** Takes the report of the delegated task as the call's result, or lets the parent wait on. */
export function collectDelegation(engine: EngineContext, call: ToolCall): 'done' | 'suspended' {
  const child = delegatedTask(engine, call)
  if (!child) {
    settleCall(engine, call, failed('The delegated task no longer exists.', 'delegated task missing'))
    return 'done'
  }
  const name = agentName(engine, child)
  if (!hasEnded(child.state)) {
    suspend(engine, call.taskId, 'waiting_for_resource', waitingForChild(child, name))
    return 'suspended'
  }
  const costUsd = subtreeCostUsd(engine, child)
  const completed = child.state === 'completed'
  const grade = child.result?.verification
  const content = formatToolResult(
    call.id,
    call.tool,
    {
      ok: completed,
      content: [{ type: 'text', text: engine.redactor.redact(reportOf(child, name, costUsd), 'model') }],
      sideEffect: 'none',
      untrusted: true,
    },
    engine.options.resultMaxChars,
  )
  finishCall(engine, call, completed ? 'succeeded' : 'failed', contentToText(content), {
    resultData: { childTaskId: child.id, childState: child.state, costUsd },
    error: completed ? null : `The delegated task ended ${child.state}.`,
    // Where nothing was to be shown, nothing was checked.
    verification:
      grade === 'unverified' && child.result?.evidence.length === 0
        ? null
        : {
            passed: grade === 'verified',
            method: 'delegated task',
            detail: `${name}: ${grade ?? child.state}`,
          },
  })
  return 'done'
}

function reportOf(child: Task, agentName: string, costUsd: number): string {
  const { state, title, result, error, stateReason } = child
  const reason = stateReason ? ` — ${stateReason}` : ''
  return [
    state === 'completed' ? `${agentName} finished "${title}".` : `${agentName} ended ${state}: "${title}".`,
    `Verification: ${result?.verification ?? 'none'}${reason}`,
    `Cost: $${cents(costUsd)} (counted toward this task's budget)`,
    '',
    'Report:',
    result?.summary || error || stateReason || 'No report.',
  ].join('\n')
}

/** Rounds an exact half up. Whole millionths keep a half exact, which 1.005 isn't. */
function cents(usd: number): string {
  return (Math.round(Math.round(usd * 1_000_000) / 10_000) / 100).toFixed(2)
}
