import { hasEnded } from '../engine/states.ts'
import type { Task } from '../types/task.ts'
import type { TestRun, TestState } from '../types/testRun.ts'

/** When the test run passed, as its task tells; null as long as it has not. */
export function passTime({ testPassedAt }: Partial<TestRun>, task: Task | null, now: Date): string | null {
  if (testPassedAt) return testPassedAt
  const isShown = task?.result?.verification !== 'failed' && task?.cause?.kind !== 'undone'
  const passed = task?.state === 'completed' && isShown
  return passed ? (task.endedAt ?? now.toISOString()) : null
}

export function testState(
  { testTaskId, testPassedAt }: Partial<TestRun>,
  task: Task | null,
  untested = 'Not tested yet.',
): TestState {
  if (testPassedAt) {
    const { onlyAnswered } = task?.result ?? {}
    const detail = onlyAnswered ? 'It only answered.' : `Test passed ${testPassedAt}.`
    return { state: 'passed', ...(onlyAnswered && { onlyAnswered }), taskId: testTaskId ?? null, detail }
  }
  if (!testTaskId) return { state: 'none', taskId: null, detail: untested }
  if (!task) return { state: 'none', taskId: null, detail: 'The test run no longer exists.' }
  const { id: taskId, state } = task
  if (!hasEnded(state)) {
    const detail = `Test run is ${stateInWords(state)}.`
    return { state: 'running', ...(state === 'paused' && { isPaused: true }), taskId, detail }
  }
  const ended = state === 'completed' ? 'could not show its work was done' : `ended ${state}`
  const detail = task.cause?.kind === 'undone' ? task.stateReason : undefined
  return { state: 'failed', taskId, detail: detail ?? `The test run ${ended}.` }
}

export function stateInWords(state: Task['state']): string {
  return state.replaceAll('_', ' ')
}
