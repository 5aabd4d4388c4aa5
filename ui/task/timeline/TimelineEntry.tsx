import type { ReactNode } from 'react'
import { formatClock, type Tone } from '../../text/index.ts'

interface TimelineEntryProps {
  readonly kind: 'step' | 'note' | 'msg' | 'quiet' | 'question' | 'state' | 'error' | 'user'
  readonly at: string
  readonly id?: string
  readonly tone?: Tone
  readonly children: ReactNode
}

export function TimelineEntry({ kind, at, id, tone, children }: TimelineEntryProps) {
  return (
    <li className="entry" id={id} data-kind={kind} data-tone={tone}>
      {children}
      <time dateTime={at}>{formatClock(at)}</time>
    </li>
  )
}
