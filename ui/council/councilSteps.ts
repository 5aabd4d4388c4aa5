import type { Council, CouncilRound } from '../../src/shared/bridge/index.ts'

export type StepState = 'todo' | 'active' | 'done' | 'failed'

export interface Step {
  readonly key: 'answer' | 'review' | 'verdict'
  readonly label: string
  readonly state: StepState
}

export function councilSteps({ state, rounds, plannedRounds, verdict }: Council): readonly Step[] {
  // A verdict that failed leaves nothing but the answers that it was to be made of.
  const hasVerdict = verdict !== null || state === 'done' || (state === 'failed' && hasAnswers(rounds.at(-1)))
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

function hasAnswers(round: CouncilRound | undefined): boolean {
  const states = round?.entries.map(({ state }) => state) ?? []
  return states.includes('done') && states.every(state => state === 'done' || state === 'failed')
}
