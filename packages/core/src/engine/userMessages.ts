import type { ModelProvider } from '../agent/contract.ts'
import { sharesOf, tellWords } from '../conversation/longWords.ts'
import { partsBefore } from '../conversation/readConversation.ts'
import { offsetOf, writtenFor } from '../conversation/readEarlier.ts'
import { localTime } from '../observation/localDay.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { hasEnded } from './states.ts'
import { taskRoom } from './taskRoom.ts'

/**
 * Keeps what the user writes to an open task until its agent can read it: with the next results, or when the task goes
 * on. A paused task stays paused.
 */
export function writeTo(engine: EngineContext, taskId: string, given: string): Task {
  const text = given.trim()
  if (!text) throw new Error('The message is empty.')
  return engine.atomic(() => {
    const { state, unread = [] } = engine.mustTask(taskId)
    if (hasEnded(state))
      throw new Error('This task has ended meanwhile. Send it again to go on with a new one.')
    const task = engine.updateTask(taskId, { unread: [...unread, text] })
    engine.event(taskId, 'user.message', { message: text })
    return task
  })
}

export function hasUnread(engine: EngineContext, taskId: string): boolean {
  return (engine.mustTask(taskId).unread ?? []).length > 0
}

const wrote = (now: string) => `The user wrote to you while you were at this task (it is ${now} now):\n`
/** Earlier versions told no time. */
const WROTE = /The user wrote to you while you were at this task(?: \(it is \d\d:\d\d now\))?:\n/

/** What the user wrote meanwhile, as the model reads it: a long text comes in pieces. */
export function userMessages(engine: EngineContext, task: Task, model: ModelProvider): readonly string[] {
  const { unread = [] } = task
  if (unread.length === 0) return []
  const written = writtenFor(engine, task)
  const shares = sharesOf(written, taskRoom(engine, model, task))
  const number = partsBefore(engine, task).length + 1
  const first = written.length - unread.length
  return unread.map((text, index) => {
    const place = { number, offset: offsetOf(written, first + index) }
    return wrote(localTime(engine.clock.now())) + tellWords(text, shares[first + index] ?? 0, place)
  })
}

/** The user's own words in what the model read so. */
export function writtenMeanwhile(notes: string): readonly string[] {
  return notes.split(WROTE).slice(1)
}
