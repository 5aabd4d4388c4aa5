import { needsMending, whyFailed, whyPaused } from '@velmora/core/types'
import { useEffect, useRef, useState } from 'react'
import type { AppEvent } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'
import { cleanTitle } from '../text/index.ts'

/** An answer is announced by its beginning; the rest is read on the page. */
const MAX_CHARS = 400

/**
 * Tells a screen reader what others see at a glance: that an answer has come, or that something waits for the user. It
 * never takes the focus, so that whoever writes goes on writing.
 */
export function Announcer() {
  const [said, setSaid] = useState({ number: 0, text: '' })
  const states = useRef(new Map<string, string>())
  useEffect(() => {
    const { tasks, approvals } = appStore.getSnapshot()
    for (const { id, state } of [...tasks, ...approvals]) states.current.set(id, state)
    return appStore.onAppEvent(async event => {
      const text = await announcementOf(event, states.current)
      if (text) setSaid(({ number }) => ({ number: number + 1, text: text.slice(0, MAX_CHARS) }))
    })
  }, [])
  return (
    <div className="hidden-text" aria-live="polite">
      {/* Another element each time, so that the same words are heard again. */}
      <p key={said.number}>{said.text}</p>
    </div>
  )
}

/** `states` are those that have been heard of, by the id of a task or an approval. */
function announcementOf(event: AppEvent, states: Map<string, string>): string | Promise<string> | undefined {
  switch (event.type) {
    case 'approval.updated': {
      const { id, state, action } = event.approval
      const before = states.get(id)
      states.set(id, state)
      return state === 'pending' && before !== state
        ? `Velmora needs your approval: ${action.summary}`
        : undefined
    }
    case 'task.event':
      if (event.event.kind !== 'clarification.requested') return undefined
      return `The agent has a question: “${event.event.data.question}”`
    case 'task.updated': {
      const { task } = event
      const before = states.get(task.id)
      states.set(task.id, task.state)
      if (before === task.state || before === undefined || task.parentId !== null) return undefined
      const title = cleanTitle(task.title)
      if (task.state === 'completed') {
        // Nobody waits for what a timetable has started.
        return task.origin.kind === 'schedule' ? undefined : answerHeard(task.result?.summary || title)
      }
      if (task.state === 'failed' && task.result?.onlyAnswered && task.origin.kind !== 'schedule')
        return answerHeard(task.result.summary)
      if (task.state === 'failed') return `“${title}” could not be completed. ${whyFailed(task)}`
      return needsMending(task) ? `“${title}” is paused. ${whyPaused(task)}` : undefined
    }
    default:
      return undefined
  }
}

async function answerHeard(answer: string): Promise<string> {
  const { wordsOf } = await import('../kit/markdown/wordsOf.ts')
  return `Velmora has answered: ${wordsOf(answer)}`
}
