import type { LineCounts } from '../editor/lineCounts.ts'

export function DiffCount({ added, removed }: LineCounts) {
  return (
    <span className="diff-count">
      <b>+{added}</b> <i>−{removed}</i>
    </span>
  )
}
