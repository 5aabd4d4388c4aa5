import { ProgressBar } from '../kit/index.ts'
import { formatGb } from './sizes.ts'

/** How much of a memory is in use. */
export function MemoryRow({
  label,
  used,
  total,
}: {
  readonly label: string
  readonly used: number
  readonly total: number
}) {
  return (
    <div className="memory">
      <p>
        {label}
        <span className="code">
          {formatGb(used)} / {formatGb(total)}
        </span>
      </p>
      <ProgressBar value={used} total={total} label={`${label} in use`} />
    </div>
  )
}
