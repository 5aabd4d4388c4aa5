import type { ApprovalDetail, Target } from '@velmora/core/types'
import { type MouseEvent, type ReactNode, type Ref, useState } from 'react'
import { plural } from '../text/index.ts'
import { atAGlance } from './atAGlance.ts'
import { keepOptions } from './keepOptions.tsx'

/** About as much as anybody reads at once; a file can be a thousand times longer. */
const SHOWN_CHARS = 8000

/** What an approval shows below its heading. */
export interface Shown {
  /** What the tool saw when it looked ahead, such as a form's fields. */
  readonly details: readonly ApprovalDetail[]
  readonly targets: readonly Target[]
}

/** Whether a part of it stays out until the user asks for it. */
export function isCut(shown: Shown): boolean {
  return missingIn(shown) > 0
}

interface ApprovalPreviewProps extends Shown {
  readonly picture: ReactNode
  readonly whole: boolean
  readonly ref: Ref<HTMLDivElement>
}

/** Exactly what an action touches and writes, each part in lines of its own, beside a picture of where it does. */
export function ApprovalPreview({ picture, whole, ref, ...shown }: ApprovalPreviewProps) {
  const [unfolded, setUnfolded] = useState(false)
  const missing = whole ? 0 : missingIn(shown)
  const all = { shown: shown.details, missing: 0 }
  const glance = unfolded || whole ? all : atAGlance(shown.details)
  const unfold = ({ currentTarget }: MouseEvent<HTMLElement>) => {
    setUnfolded(true)
    // Whoever reads by keyboard goes on there.
    currentTarget.closest<HTMLElement>('.asks-for')?.focus({ preventScroll: true })
  }
  const cut = (text: string) => (whole ? text : text.slice(0, SHOWN_CHARS))
  return (
    <div ref={ref} className="well asks-for" tabIndex={-1}>
      <div className="asks-texts">
        {glance.shown.length > 0 && (
          <dl className="terms">
            {glance.shown.map(({ label, value }, index) => (
              <div key={index}>
                <dt>{label}</dt>
                <dd>{cut(value)}</dd>
              </div>
            ))}
          </dl>
        )}
        {glance.missing > 0 && (
          <button type="button" className="link asks-more" onClick={unfold}>
            Show {plural(glance.missing, 'more line', 'more lines')}
          </button>
        )}
        {shown.targets.map(({ value }, index) => (
          <pre key={index}>{keepOptions(cut(value))}</pre>
        ))}
        {missing > 0 && (
          <p className="asks-more">{plural(missing, 'character is', 'characters are')} missing here.</p>
        )}
      </div>
      {picture}
    </div>
  )
}

function missingIn({ details, targets }: Shown): number {
  return [...details, ...targets].reduce((sum, { value }) => sum + Math.max(0, value.length - SHOWN_CHARS), 0)
}
