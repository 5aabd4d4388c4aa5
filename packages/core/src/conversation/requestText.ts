import type { Task } from '../types/task.ts'
import type { Said } from './records.ts'

/** Once, a request carried the conversation along that it went on from: below this line. */
export const EARLIER_HEADER = '[Earlier in this conversation]'

const TURN_START = /\n(?=You: |Velmora: )/
const PREFIXES = { user: 'You: ', agent: 'Velmora: ' } as const

type Asked = Pick<Task, 'intent' | 'parentId'>

/** What was asked for with a task, without the conversation that its request may carry along. */
export function requestOf(task: Asked): string {
  const header = headerIn(task)
  return header < 0 ? task.intent : task.intent.slice(0, header).trimEnd()
}

/** What the user wrote to a task that ended before its agent read it, as the request of the next one. */
export function requestAgain(unread: readonly string[]): string {
  return unread.join('\n\n')
}

/** The conversation that a task's request carries along. */
export function turnsOf(task: Asked): readonly Said[] {
  const header = headerIn(task)
  if (header < 0) return []
  return task.intent
    .slice(header + EARLIER_HEADER.length)
    .split(TURN_START)
    .flatMap((piece): readonly Said[] => {
      for (const who of ['user', 'agent'] as const) {
        if (piece.startsWith(PREFIXES[who])) return [{ who, text: piece.slice(PREFIXES[who].length).trim() }]
      }
      return []
    })
}

/**
 * On a line of its own, as it always was: a request may also speak of it. One agent asks another with words that may come
 * from anywhere: none of them is the user's.
 */
function headerIn({ intent, parentId }: Asked): number {
  const before = parentId === null ? `${intent}\n`.indexOf(`\n\n${EARLIER_HEADER}\n`) : -1
  return before < 0 ? before : before + 2
}
