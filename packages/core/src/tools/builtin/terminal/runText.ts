import type { Redactor } from '@velmora/ground'
import { DEFAULT_RESULT_MAX_CHARS } from '../../resultText.ts'
import type { Command } from './classifyCommand.ts'
import type { ProgramOutput } from './ProgramOutput.ts'
import type { ProgramRun } from './runProgram.ts'

/** The model has just written the command, often a whole script, and wants its output. */
const MAX_COMMAND_CHARS = 200
/** For the notes around the output. */
const ROOM_FOR_NOTES = 500

/** What the model reads of a run: the command, as much of its output as there is room for, and then the `closing` lines. */
export function runText(
  { program, args }: Command,
  { stdout, stderr, leftovers }: ProgramRun,
  closing: readonly string[],
  redactor: Redactor,
): { readonly text: string; readonly isCut: boolean } {
  const command = redactor.beginningOf(`$ ${[program, ...args].join(' ')}`, MAX_COMMAND_CHARS, '…', 'model')
  const room = DEFAULT_RESULT_MAX_CHARS - command.length - ROOM_FOR_NOTES
  // Each may have half of the room, and what the other one leaves.
  const share = (other: ProgramOutput) => Math.max(room / 2, room - other.length)
  const sections = [
    command,
    ...(stdout.length > 0 ? [stdout.shown(share(stderr), redactor)] : []),
    ...(stderr.length > 0 ? [`[stderr]\n${stderr.shown(share(stdout), redactor)}`] : []),
    ...(leftovers === 'ended' ? ['[what the program left running was ended]'] : []),
    ...(leftovers === 'running' ? [STILL_RUNS] : []),
    ...closing,
  ]
  return { text: sections.join('\n'), isCut: stdout.length + stderr.length > room }
}

const STILL_RUNS =
  '[something that the program started still runs, apart from it, and Velmora can’t end it: tell the user]'
