import {
  type ChatMessage,
  type ChatMode,
  CODE_LIMITS,
  type CodeAiEvent,
  type CodeToolStep,
  type FileVersion,
} from '../../../src/shared/bridge/index.ts'

/** A file that the agent changed in one answer. */
export interface ChangedFile {
  readonly path: string
  /** From before the answer's first change; none when the answer created the file. */
  readonly before: string | null
  /** None when it is deleted. */
  readonly after: string | null
  /** What the agent did, in a step for each time that somebody else had changed the file in between. */
  readonly steps: readonly AgentStep[]
  readonly undone: boolean
}

export interface AgentStep {
  readonly before: string | null
  readonly after: string | null
  readonly version: FileVersion | null
}

/** One entry of the conversation. An answer grows until it is done. */
export interface CodeAiMessage {
  readonly id: string
  readonly role: 'user' | 'assistant'
  readonly mode: ChatMode
  readonly text: string
  readonly reasoning: string
  readonly tools: readonly CodeToolStep[]
  readonly edits: readonly ChangedFile[]
  /** Known once the request has started. */
  readonly chatId: string | null
  readonly done: boolean
  readonly error: string | null
  /** The model would not answer. */
  readonly declined: boolean
  /** Why the model can't answer for now. It is asked again by itself. */
  readonly waiting: string | null
  /** The files that the model has read whole. */
  readonly knows: readonly string[]
  /** The answer reached its longest length. */
  readonly cut: boolean
  /** What the answer took. */
  readonly meta: string | null
  /** The files that a question came with. */
  readonly context: readonly string[]
}

const MAX_HISTORY = 24

let messages = 0

function nextMessageId(): string {
  messages += 1
  return `m${messages}`
}

export function newMessage(
  fields: Pick<CodeAiMessage, 'role' | 'mode'> & Partial<CodeAiMessage>,
): CodeAiMessage {
  return {
    id: nextMessageId(),
    text: '',
    reasoning: '',
    tools: [],
    edits: [],
    chatId: null,
    done: false,
    error: null,
    declined: false,
    waiting: null,
    knows: [],
    cut: false,
    meta: null,
    context: [],
    ...fields,
  }
}

/** An answer after one more event. */
export function followAnswerEvent(before: CodeAiMessage, event: CodeAiEvent): CodeAiMessage {
  const message = before.waiting === null ? before : { ...before, waiting: null }
  switch (event.t) {
    case 'waiting':
      // The agent's words are those of the steps before.
      return { ...message, waiting: event.reason, ...(message.mode === 'ask' && { text: '', reasoning: '' }) }
    case 'knows':
      return { ...message, knows: event.files }
    case 'delta':
      return { ...message, text: message.text + event.content }
    case 'reasoning':
      return { ...message, reasoning: message.reasoning + event.content }
    case 'tool':
      return { ...message, tools: putTool(message.tools, event.tool) }
    case 'edit':
      return { ...message, edits: putEdit(message.edits, event) }
    case 'done':
      return { ...message, done: true, cut: event.cut === true, meta: summaryOf(event, message.mode) }
    case 'error':
      return { ...message, done: true, error: event.message, declined: event.declined === true }
  }
}

/**
 * What the model is told of the conversation so far, with the new question at its end. It would decline that as well if
 * it read again what it has declined.
 */
export function historyWith(
  conversation: readonly CodeAiMessage[],
  question: CodeAiMessage,
): readonly ChatMessage[] {
  const told = conversation.filter(
    ({ done, declined, error, chatId }, index) =>
      done && !declined && (!error || chatId !== null) && !conversation[index + 1]?.declined,
  )
  return [...told, question].slice(-MAX_HISTORY).map(({ role, text, chatId }) => ({
    role,
    content: text.slice(0, CODE_LIMITS.message) || '(no text)',
    ...(chatId !== null && { chatId }),
  }))
}

type Edit = CodeAiEvent & { readonly t: 'edit' }

/** A file that is again as it was before, such as a script that was only needed for a moment, isn't listed. */
function putEdit(edits: readonly ChangedFile[], event: Edit): readonly ChangedFile[] {
  const { path, after } = event
  // What the user has taken back is no part of it.
  const earlier = edits.find(edit => edit.path === path && !edit.undone)
  const before = earlier ? earlier.before : event.before
  const steps = addStep(earlier?.steps ?? [], event)
  const others = edits.filter(edit => edit.path !== path)
  const isBack = steps.length === 1 && before === after
  return isBack ? others : [...others, { path, before, after, steps, undone: false }]
}

function addStep(
  steps: readonly AgentStep[],
  { before, after, replaced, version }: Edit,
): readonly AgentStep[] {
  const last = steps.at(-1)
  return last?.version === replaced && last
    ? [...steps.slice(0, -1), { before: last.before, after, version }]
    : [...steps, { before, after, version }]
}

function putTool(tools: readonly CodeToolStep[], tool: CodeToolStep): readonly CodeToolStep[] {
  return tools.some(({ id }) => id === tool.id)
    ? tools.map(each => (each.id === tool.id ? tool : each))
    : [...tools, tool]
}

function summaryOf({ ms, tokens, steps }: CodeAiEvent & { t: 'done' }, mode: ChatMode): string {
  const seconds = ms / 1000
  // Only an answer that was stopped has taken no step; those before it weren't counted.
  if (tokens === null && steps === 0) return `Stopped after ${seconds.toFixed(1)} s`
  const parts = [`${seconds.toFixed(1)} s`]
  if (tokens !== null) {
    parts.push(`${tokens} tokens`, `${Math.round(tokens / Math.max(0.1, seconds))} tok/s`)
  }
  if (mode === 'agent') parts.push(`${steps} steps`)
  return parts.join(' · ')
}
