import type { RunEvent, RunQuestion } from '../../../src/shared/bridge/index.ts'
import { appendOutput, NO_OUTPUT, type Output } from './output.ts'

/** One command, as a tab of the terminal. */
export interface TerminalRun {
  readonly id: string
  readonly label: string
  readonly command: string
  readonly output: Output
  /** What one of its programs asks now. */
  readonly question: RunQuestion | null
  /** How it ended; null when it was stopped or could not start. Absent while it runs. */
  readonly code?: number | null
  readonly ms?: number
}

const MAX_RUNS = 12

export const isRunning = (run: TerminalRun | undefined): boolean =>
  run !== undefined && run.code === undefined

/** The tabs after an event. Events of a run without a tab change nothing. */
export function followRun(runs: readonly TerminalRun[], event: RunEvent): readonly TerminalRun[] {
  const { runId } = event
  switch (event.t) {
    case 'start': {
      if (runs.some(run => run.id === runId)) return runs
      const { label, command } = event
      // A plug-in was stopped to work on a newer text.
      const others = runs.filter(run => run.code !== null || run.command !== command)
      return [...withRoom(others), { id: runId, label, command, output: NO_OUTPUT, question: null }]
    }
    case 'data':
      return changeRun(runs, runId, run => ({ ...run, output: appendOutput(run.output, event.data) }))
    case 'ask':
      return changeRun(runs, runId, run => ({ ...run, question: event.question }))
    case 'exit':
      return changeRun(runs, runId, run => ({ ...run, code: event.code, ms: event.ms, question: null }))
  }
}

/** The oldest of those that have ended give way. Without its tab, nobody could stop a running one. */
function withRoom(runs: readonly TerminalRun[]): readonly TerminalRun[] {
  const leaving = runs.filter(run => !isRunning(run)).slice(0, Math.max(0, runs.length + 1 - MAX_RUNS))
  return runs.filter(run => !leaving.includes(run))
}

export function changeRun(
  runs: readonly TerminalRun[],
  id: string,
  change: (run: TerminalRun) => TerminalRun,
): readonly TerminalRun[] {
  return runs.map(run => (run.id === id ? change(run) : run))
}
