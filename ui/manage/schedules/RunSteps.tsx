import type { RunStep, ScheduleView } from '@velmora/core/types'
import type { ReactNode } from 'react'
import { ErrorNote } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { runStepsAnchor } from './runStepsAnchor.ts'

/** What a schedule's runs need the user for: what can be allowed ahead, what can't, and what is. */
export function RunSteps({ schedule: { id, steps } }: { readonly schedule: ScheduleView }) {
  const { busy, error, act } = useAction()
  const inState = (state: RunStep['state']) => steps.filter(step => step.state === state)
  const asking = inState('asks')
  const allowed = inState('allowed')
  const askedAgain = inState('asks_again')
  const allow = (steps: readonly RunStep[]) =>
    act(() =>
      velmora.allowScheduleSteps(
        id,
        steps.map(step => step.id),
      ),
    )
  if (steps.length === 0) return null
  return (
    <div className="run-steps" data-anchor={runStepsAnchor(id)}>
      <Steps title="You allowed this only once. Each run will stop there until you approve:" steps={asking}>
        <button
          type="button"
          className="button small"
          disabled={busy}
          onClick={() => allow([...allowed, ...askedAgain, ...asking])}
        >
          Allow for every run
        </button>
      </Steps>
      <Steps
        title="Each run has to ask you about this. It waits in Needs you:"
        steps={inState('always_asks')}
      />
      <Steps
        title="You allowed this, but a run asks about it once more. It waits in Needs you:"
        steps={askedAgain}
      />
      <Steps
        title="Every run may do this without asking:"
        steps={allowed}
        action={step => (
          <button
            type="button"
            className="link"
            disabled={busy}
            aria-label={`Ask again: ${step.what}`}
            onClick={() => allow([...allowed.filter(each => each !== step), ...askedAgain])}
          >
            Ask again
          </button>
        )}
      />
      <ErrorNote error={error} />
    </div>
  )
}

/** Why a step can't be allowed ahead. */
const WHY: Readonly<Record<NonNullable<RunStep['why']>, string>> = {
  writes_programs: 'It could be a program, and some runs start programs without asking.',
  writes_texts: 'Some runs start a program there without asking, and it could follow what is written.',
  runs_programs: 'Some runs write files without asking that could be programs.',
  follows_texts: 'Some runs write texts where it works without asking, and it could follow them.',
  unclear: "Its files don't tell all that it would run.",
}

interface StepsProps {
  readonly title: string
  readonly steps: readonly RunStep[]
  readonly action?: (step: RunStep) => ReactNode
  readonly children?: ReactNode
}

function Steps({ title, steps, action, children }: StepsProps) {
  if (steps.length === 0) return null
  return (
    <div>
      <p className="hint">{title}</p>
      <ul aria-label={title}>
        {steps.map(step => (
          <li key={step.id}>
            {step.what} {action?.(step)}
            {step.why && <span className="hint"> {WHY[step.why]}</span>}
          </li>
        ))}
      </ul>
      {children}
    </div>
  )
}
