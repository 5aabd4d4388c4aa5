import type { LedState } from '../text/index.ts'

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
