import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import { DONE_PAGE, type FinishedState, type TaskView } from '../../src/shared/bridge/index.ts'
import { type Conversation, conversationsOf } from '../store/conversations.ts'
import { useAppValue } from '../store/useAppStore.ts'
import { isFinishedTask } from '../text/index.ts'

export interface Read {
  readonly tasks: readonly TaskView[]
  /** There are no older ones. */
  readonly isAll: boolean
}

export interface DoneTasks {
  /** The latest first. */
  readonly tasks: readonly Conversation[]
  /** What has been read so far, to go on from there. */
  readonly read: Read | null
  /** As the `ref` of what stands at the list's end: more is read when it comes into view. */
  readonly end: (element: Element | null) => void
}

/**
 * The finished tasks, however many there are, each conversation at its latest: the newest at once, older ones as the user
 * scrolls. For another `state`,
 * the component needs another key.
 */
export function useDoneTasks(state: FinishedState | undefined, before: Read | null): DoneTasks {
  const held = useAppValue('tasks')
  const [read, setRead] = useState<Read | null>(before)
  const isReading = useRef(false)
  const [endElement, setEnd] = useState<Element | null>(null)

  const more = useCallback(async () => {
    if (isReading.current || read?.isAll) return
    isReading.current = true
    const last = read?.tasks.at(-1)
    const after = last && { id: last.id, updatedAt: last.updatedAt }
    const page = await velmora
      .listDoneTasks({ ...(state && { state }), ...(after && { after }) })
      .catch(() => null)
    isReading.current = false
    if (!page) return
    setRead({ tasks: [...(read?.tasks ?? []), ...page], isAll: page.length < DONE_PAGE })
  }, [read, state])

  useEffect(() => {
    if (!read) void more()
  }, [read, more])
  useEffect(() => {
    if (!endElement || !read) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && void more(), {
      root: endElement.closest('main'),
      rootMargin: '800px',
    })
    observer.observe(endElement)
    return () => observer.disconnect()
  }, [endElement, read, more])

  const tasks = useMemo(() => {
    const oldest = read && !read.isAll ? read.tasks.at(-1)?.updatedAt : undefined
    const shown = new Map(read?.tasks.map(task => [task.id, task]))
    for (const task of held) {
      const isWanted = isFinishedTask(task.state) && (!state || endedAs(task) === state)
      if (isWanted && (!oldest || task.updatedAt >= oldest)) shown.set(task.id, task)
    }
    const latest = [...shown.values()].sort((a, b) => Date.parse(endOf(b)) - Date.parse(endOf(a)))
    return conversationsOf(latest, latest.length, { runsApart: true })
  }, [read, held, state])
  return { tasks, read, end: setEnd }
}

/** Nobody looks for what was left undone among what is completed. */
const endedAs = ({ state, cause }: TaskView) => (cause?.kind === 'undone' ? 'failed' : state)
const endOf = (task: TaskView) => task.endedAt ?? task.updatedAt
