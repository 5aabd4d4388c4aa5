import type { TaskState, ToolCall, ToolCallState } from '@velmora/core/types'
import { plural } from './format.ts'
import { BUSY_TASK_STATES } from './status.ts'

type Step = Pick<ToolCall, 'state'>

/** One lamp of a task's progress strip; `void` stands for a step that was not allowed to happen. */
export type LedState = 'live' | 'attention' | 'on' | 'danger' | 'void' | 'off'

export const STEP_LED_TONES: Readonly<Record<ToolCallState, LedState>> = {
  proposed: 'live',
  approved: 'live',
  executing: 'live',
  awaiting_subtask: 'live',
  waiting_for_resource: 'live',
  awaiting_approval: 'attention',
  awaiting_answer: 'attention',
  succeeded: 'on',
  failed: 'danger',
  uncertain: 'danger',
  denied: 'void',
  rejected: 'void',
  cancelled: 'void',
}

/** "3 steps done, 1 under way, 1 waiting for you". */
export function stepSummary(steps: readonly Step[]): string {
  const count = (led: LedState) => steps.filter(step => STEP_LED_TONES[step.state] === led).length
  const others = [
    [count('live'), 'under way'],
    [count('attention'), 'waiting for you'],
    [count('danger'), 'failed or uncertain'],
  ] as const
  return [
    `${plural(count('on'), 'step')} done`,
    ...others.filter(([number]) => number > 0).map(([number, what]) => `${number} ${what}`),
  ].join(', ')
}

/** The last `count` steps as lamps, filled up with dark ones; `hidden` earlier steps are left out. */
export function ledsFor(
  taskState: TaskState,
  steps: readonly Step[],
  count = 36,
): { readonly leds: readonly LedState[]; readonly hidden: number } {
  const leds = steps.map(step => STEP_LED_TONES[step.state])
  if (!leds.includes('live') && !leds.includes('attention')) {
    if (BUSY_TASK_STATES.includes(taskState)) leds.push('live')
    if (taskState === 'awaiting_clarification') leds.push('attention')
  }
  const hidden = Math.max(0, leds.length - count)
  const shown = leds.slice(hidden)
  return { leds: [...shown, ...Array<LedState>(count - shown.length).fill('off')], hidden }
}
