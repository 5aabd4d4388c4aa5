import type { PassingReason, PauseReason, Task } from '../types/task.ts'

/** The pauses that wait for the user. The user's own are none of them: nobody is told of what they did themselves. */
export const BLOCKING_PAUSES: readonly PauseReason[] = [
  'budget',
  'recovery_needed',
  'approval_expired',
  'error',
  'screen_locked',
  'user_took_control',
  'app_restarted',
]

/** Whether a task is paused until the user has set something right. */
export function needsMending({
  state,
  pauseReason,
  passingReason,
}: Pick<Task, 'state' | 'pauseReason' | 'passingReason'>): boolean {
  // A model that is off waits for the user to start it.
  const passes = passingReason && passingReason !== 'model_off'
  return state === 'paused' && !passes && pauseReason !== null && BLOCKING_PAUSES.includes(pauseReason)
}

/**
 * Why a task stands still, for the user; nothing when they paused it themselves. Who only has to wait is not asked to
 * resume it.
 */
export function whyPaused({
  stateReason,
  passingReason,
}: {
  readonly stateReason: string | null
  readonly passingReason?: PassingReason | null | undefined
}): string {
  const plain = PLAIN_WORDS.reduce(
    (text, [words, meaning]) => text.replace(words, meaning),
    stateReason ?? '',
  )
  const reason = plain.charAt(0).toUpperCase() + plain.slice(1)
  if (!passingReason) return reason
  const withoutRequest = reason.replace(/, then resume\.$/, '.').replace(/ Resume [^.]*\.$/, '')
  return `${withoutRequest} The task will go on by itself.`
}

/** What can be done about a reached budget depends on whose it is. */
const PLAIN_WORDS: readonly (readonly [RegExp, string])[] = [
  [/^Paused by you\.$/, ''],
  [/^Stopped: Stop shortcut pressed$/, 'Stopped by the stop shortcut.'],
  [/^Stopped: remote: (.*)$/s, 'Stopped from another device: $1.'],
  [/^Stopped: (Stopped|Turned off) (.*)$/s, '$1 $2.'],
  [/^Paused: /, ''],
  [/^Waiting for browser: /, 'Waiting for the browser: '],
  [
    /^((?:Daily model|Velmora's daily) .*) Raise the budget .*$/s,
    '$1 Raise it in Settings → Autonomy & budgets, or resume tomorrow.',
  ],
  [/^(.*'s daily .*) Raise the budget .*$/s, '$1 Raise it in Agents, or resume tomorrow.'],
  [/ Update it in Settings, /, ' Update it in Settings → Account and AI, '],
  [
    /^Task budget reached: (.*) Raise the budget .*$/s,
    'Spending limit reached: $1 Resume to let it spend more.',
  ],
  [/ Raise the budget or resume to continue\.$/, ' Resume to let it go on.'],
]
