import { localTime } from '../observation/localDay.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'
import { hasEnded } from './states.ts'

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

/** What the user wrote meanwhile, as the model reads it. */
export function userMessages({ unread = [] }: Pick<Task, 'unread'>, now: Date): readonly string[] {
  return unread.map(text => wrote(localTime(now)) + text)
}

/** The user's own words in what the model read so. */
export function writtenMeanwhile(notes: string): readonly string[] {
  return notes.split(WROTE).slice(1)
}
