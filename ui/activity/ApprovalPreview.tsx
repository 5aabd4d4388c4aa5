import type { Target } from '@velmora/core/types'
import { plural } from '../text/index.ts'
import { keepOptions } from './keepOptions.tsx'

/** About as much as anybody reads at once; a file can be a thousand times longer. */
const SHOWN_CHARS = 8000

/** Whether a part of the targets stays out until the user asks for it. */
export function isCut(targets: readonly Target[]): boolean {
  return targets.some(({ value }) => value.length > SHOWN_CHARS)
}

interface ApprovalPreviewProps {
  readonly targets: readonly Target[]
  readonly whole: boolean
  readonly onShowWhole: () => void
}

/** Exactly what an action touches and writes, each part in lines of its own. */
export function ApprovalPreview({ targets, whole, onShowWhole }: ApprovalPreviewProps) {
  const missing = targets.reduce((sum, { value }) => sum + Math.max(0, value.length - SHOWN_CHARS), 0)
  return (
    <div className="well asks-for">
      {targets.map(({ value }, index) => (
        <pre key={index}>{keepOptions(whole ? value : value.slice(0, SHOWN_CHARS))}</pre>
      ))}
      {missing > 0 && !whole && (
        <p className="asks-more">
          {plural(missing, 'character is', 'characters are')} missing here.{' '}
          <button type="button" className="button small" onClick={onShowWhole}>
            Show the whole text
          </button>
        </p>
      )}
    </div>
  )
}
