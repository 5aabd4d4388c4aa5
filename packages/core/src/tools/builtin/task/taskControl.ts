import { isRecord } from '@velmora/ground/json'
import type { ToolResult } from '../../contract.ts'

/** What a task tool asks of the engine, which acts on it once the call is recorded. */
export type TaskControl = CompleteControl | AskUserControl | DelegateControl

export type CompleteControl = {
  readonly kind: 'complete'
  readonly outcome: 'done' | 'could_not_complete'
  readonly summary: string
  readonly evidence: readonly CitedEvidence[]
}

export type CitedEvidence = {
  readonly criterion: string
  readonly call_ids: readonly string[]
  readonly explanation: string
}

export type AskUserControl = {
  readonly kind: 'ask_user'
  readonly question: string
  readonly options: readonly string[]
}

export type DelegateControl = {
  readonly kind: 'delegate'
  readonly agent: string
  readonly goal: string
  readonly inputs: string
  readonly expectedOutput: string
  readonly successCriteria: readonly string[]
  readonly budgetUsd: number | null
}

/** Only the task tools control a task: data of an outside server that looks like a control record is ignored. */
export function taskControlOf(result: ToolResult): TaskControl | undefined {
  if (result.untrusted || !isRecord(result.data)) return undefined
  const { control } = result.data
  return isTaskControl(control) ? control : undefined
}

function isTaskControl(value: unknown): value is TaskControl {
  return isRecord(value) && ['complete', 'ask_user', 'delegate'].some(kind => kind === value.kind)
}
