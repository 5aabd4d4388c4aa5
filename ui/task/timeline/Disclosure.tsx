import { type ReactNode, useState } from 'react'

/** A `details` element, closed at first. Most are never opened, so what they hold is drawn only then. */
export function Disclosure({
  className,
  summary,
  children,
}: {
  readonly className: string
  readonly summary: ReactNode
  readonly children: () => ReactNode
}) {
  const [open, setOpen] = useState(false)
  return (
    <details className={className} onToggle={event => setOpen(event.currentTarget.open)}>
      <summary>{summary}</summary>
      {open && children()}
    </details>
  )
}
