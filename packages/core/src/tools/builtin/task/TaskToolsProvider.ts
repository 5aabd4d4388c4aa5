import { isRecord } from '../../../types/json.ts'
import { numberIn, recordsIn, textIn, textsIn } from '../../../util/members.ts'
import { sleep2 } from '../../../util/sleep.ts'
import type {
  ProviderStatus,
  ToolContext,
  ToolDescriptor,
  ToolInput,
  ToolProvider,
  ToolResult,
} from '../../contract.ts'
import { DELEGATE_TOOL, TOOLS } from './taskToolList.ts'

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

/** The tools with which the model steers its own task. */
export class TaskToolsProvider implements ToolProvider {
  readonly id = 'task'
  readonly title = 'Task control'

  async start(): Promise<void> {}

  async stop(): Promise<void> {}

  status(): ProviderStatus {
    return { id: this.id, title: this.title, state: 'ready', detail: 'Built in', toolCount: TOOLS.length }
  }

  list(): readonly ToolDescriptor[] {
    return TOOLS
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    switch (name) {
      case 'task_complete':
        return controlled('Task completion recorded.', completeControl(input))
      case 'task_ask_user':
        return controlled('Question sent to the user.', {
          kind: 'ask_user',
          question: textIn(input, 'question'),
          options: textsIn(input, 'options'),
        })
      case DELEGATE_TOOL:
        return controlled('Delegation requested.', delegateControl(input))
      case 'task_note': {
        const note = textIn(input, 'message')
        ctx.log(note)
        return { ...done('Note shown to the user.'), data: { note } }
      }
      case 'wait': {
        const seconds = numberIn(input, 'seconds') ?? 0
        await sleep2(Math.min(Math.max(seconds, 0.1), 30) * 1000, ctx.signal)
        return done(`Waited ${seconds} seconds.`)
      }
      default:
        return {
          ok: false,
          content: [],
          error: `Unknown task tool "${name}".`,
          sideEffect: 'none',
          untrusted: false,
        }
    }
  }
}

function completeControl(input: ToolInput): CompleteControl {
  return {
    kind: 'complete',
    outcome: input.outcome === 'done' ? 'done' : 'could_not_complete',
    summary: textIn(input, 'summary'),
    evidence: recordsIn(input, 'evidence').map(entry => ({
      criterion: textIn(entry, 'criterion'),
      call_ids: textsIn(entry, 'call_ids'),
      explanation: textIn(entry, 'explanation'),
    })),
  }
}

function delegateControl(input: ToolInput): DelegateControl {
  return {
    kind: 'delegate',
    agent: textIn(input, 'agent'),
    goal: textIn(input, 'goal').trim(),
    inputs: textIn(input, 'inputs').trim(),
    expectedOutput: textIn(input, 'expected_output').trim(),
    successCriteria: textsIn(input, 'success_criteria')
      .map(criterion => criterion.trim())
      .filter(Boolean),
    budgetUsd: numberIn(input, 'budget_usd') ?? null,
  }
}

function isTaskControl(value: unknown): value is TaskControl {
  return isRecord(value) && ['complete', 'ask_user', 'delegate'].some(kind => kind === value.kind)
}

function controlled(text: string, control: TaskControl): ToolResult {
  return { ...done(text), data: { control } }
}

function done(text: string): ToolResult {
  return { ok: true, content: [{ type: 'text', text }], sideEffect: 'none', untrusted: false }
}
