/** The centres of the product mark's dots in a 30 by 30 box, apex first. */
export const MARK_DOTS = [
  [15, 3],
  [11, 11],
  [19, 11],
  [7, 19],
  [15, 19],
  [23, 19],
  [3, 27],
  [27, 27],
] as const

export type MarkState = 'idle' | 'running' | 'attention' | 'off'

export function Mark({ state, size = 20 }: { readonly state: MarkState; readonly size?: number }) {
  return (
    <svg
      className="mark"
      data-state={state}
      width={size}
      height={size}
      viewBox="0 0 30 30"
      focusable="false"
      aria-hidden
    >
      {MARK_DOTS.map(([x, y], index) => (
        <circle
          key={`${x},${y}`}
          className={index === 0 ? 'apex' : undefined}
          cx={x}
          cy={y}
          r={3}
          style={{ animationDelay: `${index * 0.14}s` }}
        />
      ))}
      {state === 'off' && <path d="M4 26 26 4" strokeWidth={2.6} strokeLinecap="round" />}
    </svg>
  )
}
