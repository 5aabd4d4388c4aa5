import type { Action } from '../types/action.ts'
import type { Approval } from '../types/approval.ts'
import { NO_USAGE, type Task } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'

// Whole records for tests, which name only the members that they are about.

export function sampleTask(id: string, given: Partial<Task> = {}): Task {
  return {
    id,
    rootId: id,
    parentId: null,
    depth: 0,
    agentId: 'operator',
    title: 'Tidy up',
    intent: 'Tidy up',
    successCriteria: [],
    origin: { kind: 'local' },
    state: 'queued',
    stateReason: null,
    pauseReason: null,
    autonomy: 'guided',
    grantExtensions: { apps: [], directories: [], domains: [] },
    execution: 'background',
    budget: { maxCostUsd: 2, maxSteps: 60, maxDurationMs: 1_800_000 },
    usage: NO_USAGE,
    pendingNotes: [],
    systemPrompt: null,
    toolNames: [],
    toolSpecs: [],
    model: null,
    result: null,
    error: null,
    createdAt: '2026-01-01T00:00:00.000Z',
    updatedAt: '2026-01-01T00:00:00.000Z',
    startedAt: null,
    endedAt: null,
    ...given,
  }
}

export function sampleCall(id: string, given: Partial<ToolCall> = {}): ToolCall {
  return {
    id,
    taskId: 'task',
    seq: 1,
    modelCallId: id,
    messageSeq: 1,
    tool: 'files_read',
    input: {},
    action: null,
    decision: null,
    approvalId: null,
    idempotencyKey: '',
    state: 'succeeded',
    attempt: 1,
    resultText: null,
    resultData: null,
    error: null,
    verification: null,
    startedAt: null,
    endedAt: null,
    ...given,
  }
}

export function sampleAction(given: Partial<Action> = {}): Action {
  return {
    tool: 'files_read',
    class: 'observe',
    summary: 'Read a file',
    targets: [],
    consequential: false,
    reversible: true,
    needsForeground: false,
    payloadDigest: '',
    digest: 'digest',
    ...given,
  }
}

export function sampleApproval(given: Partial<Approval> = {}): Approval {
  return {
    id: 'apr',
    taskId: 'task',
    toolCallId: 'call',
    action: sampleAction(),
    preview: '',
    grantTargets: [],
    state: 'pending',
    requestedAt: '',
    expiresAt: '',
    decidedAt: null,
    decidedBy: null,
    note: null,
    ...given,
  }
}
