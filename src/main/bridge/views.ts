import {
  type Approval,
  hostOf,
  type SqliteStore,
  type Target,
  type Task,
  type TaskDetail,
  type ToolCall,
} from '@velmora/core'
import { defaultRedactor, plainTarget } from '@velmora/ground'
import type { ApprovalView, TaskDetailView, TaskView, ToolCallView } from '../../shared/bridge/index.ts'

/**
 * The forms in which the engine's records reach the page: without what only the model needs, and with every
 * secret hidden, also one that became known after the record was stored.
 */

const RESULT_TEXT_MAX = 6000

type Calls = Pick<SqliteStore, 'getToolCall'>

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

export function approvalView(approval: Approval, calls: Calls): ApprovalView {
  const { action, grantTargets, ...others } = defaultRedactor.redactValue(approval)
  const input = Object.values(
    defaultRedactor.redactValue(calls.getToolCall(approval.toolCallId)?.input ?? {}),
  )
  return {
    ...others,
    action: { ...action, targets: action.targets.map(target => plainTarget(wholeTarget(target, input))) },
    grantTargets: grantTargets.map(grantedTarget).map(plainTarget),
  }
}

/** A tool names only the beginning of a long text, but harm could stand at its end. */
function wholeTarget(target: Target, input: readonly unknown[]): Target {
  if (target.kind !== 'text' || !target.value.endsWith('…')) return target
  const beginning = target.value.slice(0, -1)
  const whole = input.find(value => typeof value === 'string' && value.startsWith(beginning))
  return typeof whole === 'string' ? { kind: 'text', value: whole } : target
}

/** Who approves the first use of an address lets the task use the whole site. */
function grantedTarget(target: Target): Target {
  const host = target.kind === 'url' ? hostOf(target.value) : undefined
  return host === undefined ? target : { kind: 'domain', value: host }
}

/** The events were redacted when the engine recorded them. */
export function detailView(detail: TaskDetail, calls: Calls): TaskDetailView {
  const { task, toolCalls, approvals, events, subtasks } = detail
  return {
    task: taskView(task),
    toolCalls: toolCalls.map(toolCallView),
    approvals: approvals.map(approval => approvalView(approval, calls)),
    events,
    subtasks: subtasks.map(taskView),
  }
}
