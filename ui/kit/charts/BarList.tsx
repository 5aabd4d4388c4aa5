export interface BarItem {
  readonly key: string
  readonly label: string
  readonly value: number
  readonly highlight?: boolean
  /** The row's tooltip in place of label and value. */
  readonly detail?: string
}

export interface BarListProps {
  readonly items: readonly BarItem[]
  /** The smallest value that a full bar stands for. */
  readonly max: number
  readonly format: (value: number) => string
  readonly label: string
}

/** Values side by side, as bars on one scale. */
export function BarList({ items, max, format, label }: BarListProps) {
  const scale = Math.max(1, max, ...items.map(item => item.value))
  return (
    <ul className="bar-list" aria-label={label}>
      {items.map(item => (
        <li
          key={item.key}
          data-highlight={item.highlight || undefined}
          title={item.detail ?? `${item.label}: ${format(item.value)}`}
        >
          <span className="bar-label">{item.label}</span>
          <span className="bar-track">
            <i style={{ width: `${Math.max(2, (item.value / scale) * 100)}%` }} />
          </span>
          <span className="code">{format(item.value)}</span>
        </li>
      ))}
    </ul>
  )
}
