import './decision.css'
import type { FocusEvent, ReactNode } from 'react'
import { StatusDot, singlePress } from '../kit/index.ts'

interface DecisionCardProps {
  /** What the card is announced with. */
  readonly name: string
  /** The sentence, by its id, that is read out after it. */
  readonly describedBy?: string
  readonly heading: ReactNode
  readonly time: string
  /** The line that names the task, where the card doesn't stand at the task itself. */
  readonly task?: ReactNode
  readonly children: ReactNode
}

/**
 * The frame of everything that waits for the user. When a card goes, the next one moves to its place, takes the
 * focus itself and shows its start, so that a second press decides nothing that hasn't been read.
 */
export function DecisionCard({ name, describedBy, heading, time, task, children }: DecisionCardProps) {
  return (
    <article
      className="card decision"
      data-tone="attention"
      aria-label={name}
      aria-describedby={describedBy}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus stops here before it gets to a decision
      tabIndex={0}
      onFocus={showFromStart}
      {...singlePress}
    >
      <header className="decision-head">
        <StatusDot tone="attention" lit />
        <h2>{heading}</h2>
        <span className="hint">{time}</span>
      </header>
      {task && <p className="decision-task">{task}</p>}
      {children}
    </article>
  )
}

/** All of the card, or its start where it is too tall; not while it is pressed, to select a text in it. */
function showFromStart({ target, currentTarget: card }: FocusEvent): void {
  if (target !== card || card.matches(':active')) return
  for (const part of [card, card.firstElementChild]) part?.scrollIntoView({ block: 'nearest' })
}

interface TaskLineProps {
  /** Named where several tasks ask. */
  readonly title?: string | undefined
  readonly onOpen?: (() => void) | undefined
  /** The task is paused, so that the user's word alone moves nothing. */
  readonly paused: boolean
  /** What is kept for it: "answer". */
  readonly word: string
}

/** Which task asks, and whether it goes on by itself afterwards; nothing where neither has to be said. */
export function taskLine({ title, onOpen, paused, word }: TaskLineProps): ReactNode {
  const kept = `task is paused; your ${word} is kept for when it resumes`
  if (!title) return paused && `The ${kept}.`
  return (
    <>
      In “
      {onOpen ? (
        <button type="button" className="link" onClick={onOpen}>
          {title}
        </button>
      ) : (
        title
      )}
      ”{paused && ` · the ${kept}`}
    </>
  )
}
