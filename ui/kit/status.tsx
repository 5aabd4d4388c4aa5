import type { LedState } from '../text/progress.ts'
import type { StatusInfo } from '../text/status.ts'

/** A lamp. It never stands alone: a word beside it says the same. */
export function StatusDot({ tone, lit, pulse, hollow }: Omit<StatusInfo, 'label'>) {
  const flags = [lit && 'lit', pulse && 'pulse', hollow && 'hollow'].filter(Boolean)
  return <span className={['status-dot', ...flags].join(' ')} data-tone={tone} aria-hidden />
}

export function StatusLabel({ info, label }: { readonly info: StatusInfo; readonly label?: string }) {
  const { label: usual, ...lamp } = info
  return (
    <span className="status-label" data-tone={info.tone}>
      <StatusDot {...lamp} />
      {label ?? usual}
    </span>
  )
}

/** A task's steps as a row of lamps; `ledsFor` makes them. */
export function LedStrip({
  leds,
  label,
  className,
}: {
  readonly leds: readonly LedState[]
  readonly label: string
  readonly className?: string
}) {
  return (
    <span className={className ? `led-strip ${className}` : 'led-strip'} role="img" aria-label={label}>
      {leds.map((led, index) => (
        <i key={index} data-led={led} style={{ animationDelay: `${index * 75}ms` }} />
      ))}
    </span>
  )
}
