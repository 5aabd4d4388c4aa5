import { isRecord, type Json } from '@velmora/ground/json'
import { opensNoPlace } from '../engine/ownPlace.ts'
import { givenIn } from '../tools/resultText.ts'
import type { Target } from '../types/action.ts'
import type { Task } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'
import { type ConversationSources, partsBefore } from './readConversation.ts'
import { requestOf } from './requestText.ts'
import { wholePart } from './tellConversation.ts'

/** A message of a conversation, or one of its steps, under the number by which agents know it: "3" or "3.2". */
export interface EarlierEntry {
  /** What it is, in a few words. */
  readonly summary: string
  /** What the step touched: who may not use that now may not read of it either. */
  readonly targets: readonly Target[]
  /** Everything about it, without secrets. */
  text(): string
}

export function findEarlier(
  sources: ConversationSources,
  task: Pick<Task, 'id' | 'intent' | 'parentId'>,
  number: string,
): EarlierEntry | undefined {
  const [message = 0, step] = number.split('.').map(Number)
  const parts = partsBefore(sources, task)
  const part = parts[message - 1]?.()
  if (part && step !== undefined) {
    const { toolCallId = '' } = part.steps[step - 1] ?? {}
    return entryOf(sources, sources.store.getToolCall(toolCallId))
  }
  if (part) return { summary: `message ${number}`, targets: [], text: () => wholePart(part, message) }
  if (message !== parts.length + 1) return undefined
  if (step !== undefined) {
    const [call] = sources.store.listToolCalls(task.id, step - 1, 1)
    return call?.seq === step ? entryOf(sources, call) : undefined
  }
  // It may be too long to be told whole.
  return { summary: 'the request', targets: [], text: () => writtenFor(sources, task).join(BETWEEN) }
}

const BETWEEN = '\n\n'

/** Where a text that the user wrote for a task begins in what stands under the number of the task. */
export function offsetOf(written: readonly string[], index: number): number {
  return written.slice(0, index).reduce((sum, { length }) => sum + length + BETWEEN.length, 0)
}

/** What the user wrote for a task: the request, then what they sent while its agent was at work. */
export function writtenFor(
  { store, redactor }: Pick<ConversationSources, 'redactor' | 'store'>,
  task: Pick<Task, 'id' | 'intent' | 'parentId'>,
): readonly string[] {
  const later = store.listFamilyEvents(task.id, ['user.message']).flatMap(event => {
    return event.kind === 'user.message' && event.taskId === task.id ? event.data.message : []
  })
  return [requestOf(task), ...later].map(text => redactor.redact(text, 'model'))
}

function entryOf(
  { redactor }: ConversationSources,
  call: ToolCall | null | undefined,
): EarlierEntry | undefined {
  if (!call) return undefined
  return {
    summary: `“${redactor.redact(call.action?.summary ?? call.tool)}”`,
    // A step that never began holds only what the agent itself wrote.
    targets: call.startedAt === null ? [] : touchedBy(call),
    text: () => {
      const clean = redactor.redactValue(call, 'model')
      return `${givenTo(clean)}\n\nIt gave (${call.state}):\n${givenIn(clean.resultText ?? '')}`
    },
  }
}

/** Where an answer opened no place, what the step gave was for the agent all the same. */
function touchedBy({ action }: ToolCall): readonly Target[] {
  if (!action) return []
  return opensNoPlace(action) ? action.targets.filter(({ kind }) => kind !== 'path') : action.targets
}

/** Texts stand as they are, not as JSON, so that they can be put back as they were. */
export function givenTo({ tool, input, action }: Pick<ToolCall, 'tool' | 'input' | 'action'>): string {
  // What a step enters as a password is nobody's to read again.
  if (action?.class === 'credential') return action.summary
  const members = isRecord(input) ? Object.entries(input) : [['input', input] as const]
  const lines = members.map(([name, value]) => `${name}:${asText(value ?? null)}`)
  return [`${tool} was given`, ...lines].join('\n')
}

function asText(value: Json): string {
  if (typeof value !== 'string') return ` ${JSON.stringify(value)}`
  return value.includes('\n') ? `\n${value}\n` : ` ${value}`
}
