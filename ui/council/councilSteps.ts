import type { Council } from '../../src/shared/bridge/index.ts'

export type StepState = 'todo' | 'active' | 'done' | 'failed'

export interface Step {
  readonly key: 'answer' | 'review' | 'verdict'
  readonly label: string
  readonly state: StepState
}

export function councilSteps({ state, rounds, plannedRounds, verdict }: Council): readonly Step[] {
  const hasVerdict = verdict !== null || state === 'done'
  const isReviewed = rounds.length > 1
  const underWay = state === 'running' ? 'active' : 'failed'
  const review = isReviewed ? (hasVerdict ? 'done' : underWay) : 'todo'
  return [
    { key: 'answer', label: 'Each answers alone', state: isReviewed || hasVerdict ? 'done' : underWay },
    ...(plannedRounds > 1
      ? [{ key: 'review', label: 'They read each other', state: review } satisfies Step]
      : []),
    {
      key: 'verdict',
      label: 'Verdict',
      state: state === 'done' ? 'done' : hasVerdict ? underWay : 'todo',
    },
  ]
}
