import './decision.css'
import type { FocusEvent, ReactNode } from 'react'
import { ErrorNote, StatusDot, singlePress } from '../kit/index.ts'

interface DecisionCardProps {
  /** What is asked for, and the word that the card is announced with. */
  readonly kind: 'Approval' | 'Question'
  readonly plate: string
  readonly time: string
  readonly heading: string
  /** The line that names the task, where the card doesn't stand at the task itself. */
  readonly task?: ReactNode
  readonly children: ReactNode
  readonly error: string | null
}

/**
 * The frame of everything that waits for the user. When a card goes, the next one moves to its place, takes the
 * focus itself and shows its start, so that a second press decides nothing that hasn't been read.
 */
export function DecisionCard({ kind, plate, time, heading, task, children, error }: DecisionCardProps) {
  return (
    <article
      className="card decision"
      data-tone="attention"
      aria-label={`${kind}: ${heading}`}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus stops here before it gets to a decision
      tabIndex={0}
      onFocus={showStart}
      {...singlePress}
    >
      <header className="decision-head">
        <StatusDot tone="attention" lit />
        <span className="plate">{plate}</span>
        <span className="hint">{time}</span>
      </header>
      <h2 className="decision-heading">{heading}</h2>
      {task && <p className="decision-task">{task}</p>}
      {children}
      <ErrorNote error={error} />
    </article>
  )
}

/** Unless it is being pressed: whoever selects a text in the card is not to lose it. */
function showStart({ target, currentTarget: card }: FocusEvent): void {
  if (target === card && !card.matches(':active'))
    card.firstElementChild?.scrollIntoView({ block: 'nearest' })
}

export function TaskLink({
  title,
  onOpen,
}: {
  readonly title: string
  readonly onOpen?: (() => void) | undefined
}) {
  return onOpen ? (
    <button type="button" className="link" onClick={onOpen}>
      {title}
    </button>
  ) : (
    title
  )
}
