import {
  type Approval,
  hostOf,
  type OpenedTarget,
  openedBy,
  reasonsIn,
  type SqliteStore,
  type Task,
  type TaskSummary,
  type ToolCall,
  wholeTargets,
} from '@velmora/core'
import { defaultRedactor, isRecord, type Json, plainDetail, plainLine, plainTarget } from '@velmora/ground'
import type { ApprovalView, TaskView, ToolCallView } from '../../shared/bridge/index.ts'

/**
 * The forms in which the engine's records reach the page: without what only the model needs, and with every
 * secret hidden, also one that became known after the record was stored.
 */

const RESULT_TEXT_MAX = 6000
/** The user works on what stands here, too: an answer about code or a password's rules must not lose its words. */
const READER = 'model'

type Calls = Pick<SqliteStore, 'getToolCall'>

export function taskView({ systemPrompt, toolSpecs, pendingNotes, ...task }: Task): TaskView {
  return summaryView(task)
}

export function summaryView(task: TaskSummary): TaskView {
  const view = defaultRedactor.redactValue(task, READER)
  if (task.state !== 'awaiting_approval') return view
  // It names the step that the user is to decide about.
  return { ...view, stateReason: defaultRedactor.redactValue(task.stateReason, 'decider') }
}

/** With as much of its result as the page shows at first. */
export function toolCallView(call: ToolCall): ToolCallView {
  // Cut only now: half a secret would no longer be recognised.
  const view = wholeCallView(call)
  if (view.resultText === null || view.resultText.length <= RESULT_TEXT_MAX) return view
  return { ...view, resultText: `${view.resultText.slice(0, RESULT_TEXT_MAX)}\n…`, resultTruncated: true }
}

export function wholeCallView(call: ToolCall): ToolCallView {
  const view = defaultRedactor.redactValue({ ...call, input: withoutEntered(call) }, READER)
  return { ...view, resultTruncated: false }
}

/** A step that enters passwords or codes tells in its action's targets what may be seen of it. */
function withoutEntered({ input, action }: Pick<ToolCall, 'input' | 'action'>): Json {
  if (action?.class !== 'credential') return input
  const mayShow = (text: string) => action.targets.some(({ value }) => value.includes(text))
  const clean = (value: Json, name = ''): Json => {
    if (typeof value === 'string') return !/^(?:text|value)$/.test(name) || mayShow(value) ? value : '••••••'
    if (Array.isArray(value)) return value.map(item => clean(item))
    if (!isRecord(value)) return value
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [key, clean(member ?? null, key)]))
  }
  return clean(input)
}

/** Nothing that can act is hidden here: only known secrets are, and every text is whole. */
export function approvalView(approval: Approval, calls: Calls): ApprovalView {
  const { action, grantTargets, ...others } = defaultRedactor.redactValue(approval, 'decider')
  // What comes late belongs to an earlier call than the one that waits for it.
  const call = approval.late ? null : calls.getToolCall(approval.toolCallId)
  const input = defaultRedactor.redactValue(call?.input ?? null, 'decider')
  const granted = grantTargets.map(grantedTarget)
  const opens = openedBy(granted)
  return {
    ...others,
    ...(opens && { opens, preview: `${others.preview}\n${opens}` }),
    ...(others.details && { details: others.details.map(plainDetail) }),
    ...(others.alike && { alike: others.alike.map(withPlainName) }),
    ...(others.folder && { folder: withPlainName(others.folder) }),
    ...reasonsIn(others.preview),
    action: { ...action, targets: wholeTargets(action, input, others.details).map(plainTarget) },
    grantTargets: granted,
  }
}

/** One name can't pose as another, or as two. */
function withPlainName<Named extends { readonly value: string }>(named: Named): Named {
  return { ...named, value: plainLine(named.value) }
}

/** Who approves the first use of an address lets the task use the whole site. */
function grantedTarget(target: OpenedTarget): OpenedTarget {
  const host = target.kind === 'url' ? hostOf(target.value) : undefined
  return host === undefined ? { ...target, ...plainTarget(target) } : { kind: 'domain', value: host }
}
