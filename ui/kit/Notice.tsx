import type { ReactNode } from 'react'
import type { Tone } from '../text/index.ts'
import { StatusDot } from './StatusDot.tsx'

/** A sentence that needs to be seen, or heard, with its lamp and, at the end, what can be done about it. */
export function Notice({
  tone,
  children,
  actions,
}: {
  readonly tone: Tone
  readonly children: ReactNode
  readonly actions?: ReactNode
}) {
  return (
    <div className="notice" data-tone={tone} role={tone === 'danger' ? 'alert' : 'status'}>
      <StatusDot tone={tone} lit={tone === 'attention'} />
      <div className="notice-text">{children}</div>
      {actions}
    </div>
  )
}
