import { requestOf } from '../../conversation/requestText.ts'
import { addressSent, type Origin, ReadTexts, type Sending, type WroteSite } from '../../leaving/ReadTexts.ts'
import type { ToolCategory } from '../../tools/contract.ts'
import type { RegisteredTool } from '../../tools/ToolRegistry.ts'
import type { Leaving } from '../../types/action.ts'
import type { Approval } from '../../types/approval.ts'
import type { Task } from '../../types/task.ts'
import { answerIn, type ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { RESOLVED_CALL_STATES } from '../states.ts'

/** What a conversation has read, up to these calls of its tasks. */
export interface KnownTexts {
  readonly texts: ReadTexts
  /** By task: the last call that is in there. */
  readonly calls: Map<string, number>
  /** By task of the user's: how many of their messages are in there. */
  readonly messages: Map<string, number>
}

/** As many conversations as are worked on at once; those of others are read again. */
const MOST_KNOWN = 4

const ORIGINS: Readonly<Record<Exclude<ToolCategory, 'connection'>, Origin | undefined>> = {
  files: 'user',
  terminal: 'user',
  desktop: 'user',
  browser: 'web',
  memory: undefined,
  agents: undefined,
  task: undefined,
}

/**
 * What would leave of all that the task's conversation has read so far, and may not go without a question. `call` is the step
 * under way, whose entries a page may send on before it has ended.
 */
export function carriedBy(
  engine: EngineContext,
  task: Task,
  sent: string | Sending,
  call?: ToolCall,
): Leaving | undefined {
  const wroteSite: WroteSite = (path, site) => engine.store.hasWritten(path, site)
  const texts = textsOf(engine, task.rootId)
  if (call) texts.addEntry(call)
  return texts.leaving(typeof sent === 'string' ? addressSent(sent) : sent, wroteSite)
}

/** To be called with each answer, since a step can be asked about more than once. */
export function letGo({ knownTexts }: EngineContext, rootId: string, approval: Approval): void {
  const texts = knownTexts.get(rootId)?.texts
  if (texts) addAnswer(texts, approval)
}

function textsOf(engine: EngineContext, rootId: string): ReadTexts {
  const { knownTexts, store } = engine
  const known = knownTexts.get(rootId) ?? { texts: new ReadTexts(), calls: new Map(), messages: new Map() }
  const isNew = !knownTexts.delete(rootId)
  knownTexts.set(rootId, known)
  const [oldest] = knownTexts.keys()
  if (oldest !== undefined && knownTexts.size > MOST_KNOWN) knownTexts.delete(oldest)
  // What came before has ended, and stays as it was.
  if (isNew) for (const { id } of store.listTasksBefore(rootId)) addTree(engine, id, known)
  addTree(engine, rootId, known)
  return known.texts
}

/** Adds what was said and done since in a task, and in all that it delegated. */
function addTree(engine: EngineContext, rootId: string, { texts, calls, messages }: KnownTexts): void {
  const { store, registry } = engine
  const said = store.listFamilyEvents(rootId, ['user.message'])
  for (const event of said.slice(messages.get(rootId))) {
    if (event.kind === 'user.message') texts.addSaid(event.data.message)
  }
  messages.set(rootId, said.length)
  for (const task of store.listTaskSummaries({ rootId }).reverse()) {
    if (task.parentId === null && !calls.has(task.id)) texts.addSaid(requestOf(task))
    // What is answered from now on comes by itself.
    const answers = calls.has(task.id) ? [] : store.listApprovals({ taskId: task.id, states: ANSWERED })
    const lastSaid = said.at(-1)?.at ?? ''
    for (const answer of answers)
      if (answer.state === 'approved' || (answer.decidedAt ?? '') > lastSaid) addAnswer(texts, answer)
    let last = calls.get(task.id) ?? 0
    for (const call of store.listToolCalls(task.id, last)) {
      if (!RESOLVED_CALL_STATES.includes(call.state)) break
      const answer = call.tool === 'task_ask_user' && answerIn(call.resultText)
      if (answer && call.passedOn) texts.addPassedOn(answer)
      else if (answer) texts.addSaid(answer)
      texts.addCall(call, originOf(call, registry.resolve(call.tool)))
      last = call.seq
    }
    calls.set(task.id, last)
  }
}

const ANSWERED = ['approved', 'rejected'] as const

/** Who says how they want it instead has turned down nothing but this step. */
function addAnswer(texts: ReadTexts, { state, action, details = [], note }: Approval): void {
  const leaving = [action, ...details].flatMap(({ leaves }) => leaves ?? [])
  if (state === 'approved') for (const leaves of leaving) texts.agree(leaves)
  else if (state === 'rejected' && !note) for (const leaves of leaving) texts.refuse(leaves)
}

/** A connection may be gone, but what it told is still known. */
function originOf({ signedInOn }: ToolCall, found: RegisteredTool | undefined): Origin | undefined {
  if (signedInOn) return { site: signedInOn }
  const category = found?.tool.category ?? 'connection'
  return category === 'connection' ? { service: found?.provider.title ?? '' } : ORIGINS[category]
}
