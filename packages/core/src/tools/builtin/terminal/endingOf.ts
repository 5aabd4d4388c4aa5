import type { ToolResult } from '../../contract.ts'
import type { ProgramEnd } from './runProgram.ts'

interface Ending {
  /** The last line that the model reads. */
  readonly closing: string
  /** For the task's history. */
  readonly note?: string
  readonly error?: string
  readonly sideEffect: ToolResult['sideEffect']
}

/** How the end of a program is told to the model and in the task's history. */
export function endingOf(program: string, end: ProgramEnd, timeoutSeconds: number): Ending {
  switch (end.kind) {
    case 'not-started':
      return {
        closing: `[could not start the program: ${end.message}]`,
        error: `Could not start "${program}": ${end.message}`,
        sideEffect: 'none',
      }
    case 'timeout': {
      const timedOut = `timed out after ${timeoutSeconds} seconds`
      return {
        closing: `[the program ${timedOut} and was terminated]`,
        note: `Terminal: "${program}" ${timedOut}.`,
        error: `"${program}" ${timedOut}; its effect is unknown.`,
        sideEffect: 'unknown',
      }
    }
    case 'stopped':
      return {
        closing: '[the user stopped the program]',
        note: `Terminal: you stopped "${program}".`,
        error: `"${program}" was stopped by hand; what it had done by then stays.`,
        sideEffect: 'applied',
      }
    case 'aborted':
      return {
        closing: '[the program was stopped and was terminated]',
        note: `Terminal: "${program}" was stopped.`,
        error: `"${program}" was stopped; its effect is unknown.`,
        sideEffect: 'unknown',
      }
    case 'exited': {
      const exited = `"${program}" exited with code ${end.code}.`
      return {
        closing: `[exit code ${end.code}]`,
        note: `Terminal: ${exited}`,
        ...(end.code !== 0 && { error: exited }),
        sideEffect: 'applied',
      }
    }
  }
}
