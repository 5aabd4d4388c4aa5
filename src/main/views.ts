import {
  type Approval,
  defaultRedactor,
  hostOf,
  plainTarget,
  type Target,
  type Task,
  type TaskDetail,
  type ToolCall,
} from '@velmora/core'
import type { ApprovalView, TaskDetailView, TaskView, ToolCallView } from '../shared/bridge/index.ts'

/**
 * The forms in which the engine's records reach the page: without what only the model needs, and with every
 * secret hidden, also one that became known after the record was stored.
 */

const RESULT_TEXT_MAX = 6000

export function taskView({ systemPrompt, toolSpecs, pendingNotes, ...task }: Task): TaskView {
  return defaultRedactor.redactValue(task)
}

export function toolCallView(call: ToolCall): ToolCallView {
  const view = defaultRedactor.redactValue(call)
  // Cut only now: half a secret would no longer be recognised.
  if (view.resultText === null || view.resultText.length <= RESULT_TEXT_MAX)
    return { ...view, resultTruncated: false }
  return { ...view, resultText: `${view.resultText.slice(0, RESULT_TEXT_MAX)}\n…`, resultTruncated: true }
}

export function approvalView(approval: Approval): ApprovalView {
  const { action, grantTargets, ...others } = defaultRedactor.redactValue(approval)
  return {
    ...others,
    action: { ...action, targets: action.targets.map(plainTarget) },
    grantTargets: grantTargets.map(grantedTarget).map(plainTarget),
  }
}

/** Who approves the first use of an address lets the task use the whole site. */
function grantedTarget(target: Target): Target {
  const host = target.kind === 'url' ? hostOf(target.value) : undefined
  return host === undefined ? target : { kind: 'domain', value: host }
}

/** The events were redacted when the engine recorded them. */
export function detailView({ task, toolCalls, approvals, events, subtasks }: TaskDetail): TaskDetailView {
  return {
    task: taskView(task),
    toolCalls: toolCalls.map(toolCallView),
    approvals: approvals.map(approvalView),
    events,
    subtasks: subtasks.map(taskView),
  }
}
