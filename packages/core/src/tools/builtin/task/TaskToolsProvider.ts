import { numberIn, recordsIn, sleep2, textIn, textsIn } from '@velmora/ground'
import type { ConversationSources } from '../../../conversation/readConversation.ts'
import { EARLIER_TOOL } from '../../../conversation/tellConversation.ts'
import { BuiltInProvider } from '../../BuiltInProvider.ts'
import type { ToolContext, ToolDescriptor, ToolInput, ToolResult } from '../../contract.ts'
import { failure } from '../../failure.ts'
import { found } from '../../found.ts'
import { earlierTool, readEarlier } from './earlierTool.ts'
import type { CompleteControl, DelegateControl, TaskControl } from './taskControl.ts'
import { DELEGATE_TOOL, TASK_TOOLS, WAIT_RANGE } from './taskToolList.ts'

/** The tools with which the model steers its own task. */
export class TaskToolsProvider extends BuiltInProvider {
  readonly id = 'task'
  readonly title = 'Task control'
  protected readonly detail = 'Built in'
  protected readonly tools: readonly ToolDescriptor[]
  readonly #conversation: ConversationSources

  constructor(conversation: ConversationSources) {
    super()
    this.#conversation = conversation
    this.tools = [...TASK_TOOLS, earlierTool(conversation)]
  }

  async execute(name: string, input: ToolInput, ctx: ToolContext): Promise<ToolResult> {
    switch (name) {
      case 'task_complete': {
        const left = await ctx.finish?.()
        if (typeof left === 'object') return { ...failure('Something has yet to happen.'), late: left }
        if (left) return failure(left)
        return controlled('Task completion recorded.', completeControl(input))
      }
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
        const [shortest, longest] = WAIT_RANGE
        await sleep2(Math.min(Math.max(seconds, shortest), longest) * 1000, ctx.signal)
        return done(`Waited ${seconds} seconds.`)
      }
      case EARLIER_TOOL:
        return readEarlier(this.#conversation, input, ctx)
      default:
        return failure(`Unknown task tool "${name}".`)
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

function controlled(text: string, control: TaskControl): ToolResult {
  return { ...done(text), data: { control } }
}

function done(text: string): ToolResult {
  return { ...found(text), untrusted: false }
}
