import type { Ref } from 'react'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { ErrorNote } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { cleanTitle } from '../text/index.ts'
import { isGoAhead } from './isGoAhead.ts'
import { startAfter } from './startAfter.ts'

const DO_IT = 'Do it'

interface DoItProps {
  readonly ref: Ref<HTMLButtonElement>
  /** A finished task that only planned. */
  readonly plan: TaskView
  readonly followUps: readonly TaskView[]
  /** What the user is about to add to it. */
  readonly text: string
  readonly onStart: (taskId: string) => void
}

/** Has a plan carried out, once. */
export function DoIt({ ref, plan, followUps, text, onStart }: DoItProps) {
  const { busy, error, act } = useAction()
  const doing = followUps.find(({ autonomy }) => autonomy !== 'suggest')
  const start = async () => {
    const says = isGoAhead(text) ? '' : text
    const request = `${DO_IT}: ${cleanTitle(plan.title)}\n${says}`.trim()
    const { id } = await startAfter(plan, request, { autonomy: 'guided' })
    onStart(id)
  }
  return (
    <div className="do-it">
      {doing ? (
        <button
          type="button"
          className="link"
          onClick={() => appStore.go({ view: 'task', taskId: doing.id })}
        >
          What came of this plan
        </button>
      ) : (
        <>
          <button
            ref={ref}
            type="button"
            className="button primary"
            disabled={busy}
            onClick={() => act(start)}
          >
            {DO_IT}
          </button>
          <span className="hint">
            {!text
              ? 'Nothing has been changed yet.'
              : isGoAhead(text)
                ? 'This carries out the plan.'
                : 'This carries out the plan with your remark. Enter only changes the plan.'}
          </span>
        </>
      )}
      <ErrorNote error={error} />
    </div>
  )
}
