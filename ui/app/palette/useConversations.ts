import { requestOf } from '@velmora/core/types'
import { useEffect, useMemo, useState } from 'react'
import { DONE_PAGE, type TaskView } from '../../../src/shared/bridge/index.ts'
import { conversationsOf } from '../../store/conversations.ts'
import { useAppValue } from '../../store/useAppStore.ts'
import { normaliseForSearch } from '../../text/index.ts'

export interface FoundConversation {
  readonly id: string
  readonly title: string
  /** Its latest task. */
  readonly taskId: string
  /** All that the user asked for in it and was answered, normalised for the search. */
  readonly words: string
}

/** Nobody looks for a word behind so many. */
const MAX_CHARS = 5_000

/** Every conversation, by the words of its requests and answers. Once somebody searches, the older ones are read, too. */
export function useConversations(isSearching: boolean): readonly FoundConversation[] {
  const held = useAppValue('tasks')
  const [older, setOlder] = useState<readonly TaskView[]>([])
  useEffect(() => {
    if (!isSearching) return
    let isOver = false
    const read = async () => {
      let last: TaskView | undefined
      do {
        const page = await velmora.listDoneTasks(
          last ? { after: { id: last.id, updatedAt: last.updatedAt } } : {},
        )
        if (isOver) return
        setOlder(known => [...known, ...page])
        last = page.length < DONE_PAGE ? undefined : page.at(-1)
      } while (last)
    }
    // What the page holds can be found without them.
    read().catch(() => {})
    return () => {
      isOver = true
    }
  }, [isSearching])
  return useMemo(() => {
    const tasks = new Map([...older, ...held].map(task => [task.id, task]))
    const newest = [...tasks.values()].sort((a, b) => b.createdAt.localeCompare(a.createdAt))
    return conversationsOf(newest, newest.length).map(({ id, title, task, messages }) => {
      const parts = messages.flatMap(message => tasks.get(message) ?? [])
      const asked = [title, ...parts.map(requestOf)].join(' ').slice(0, MAX_CHARS)
      const answered = parts
        .map(({ result }) => result?.summary)
        .join(' ')
        .slice(0, MAX_CHARS)
      const words = normaliseForSearch(`${asked} ${answered}`)
      return { id, title, taskId: task.id, words }
    })
  }, [held, older])
}
