import { ChildProgram, causesOf, messageOf, until, within } from '@velmora/ground'
import { ProgramOutput } from './ProgramOutput.ts'

const GRACE_MS = 3_000
/** What a program started may end just after it. */
const LAST_STEPS_MS = 500

export interface ProgramCall {
  readonly file: string
  readonly args: readonly string[]
  readonly cwd: string
  readonly env: NodeJS.ProcessEnv
  readonly timeoutSeconds: number
  readonly signal: AbortSignal
  /** The user wants it to end; it has a moment to put things in order. */
  readonly stopped?: AbortSignal | undefined
  /** What it leaves behind may stay unless it holds the output: git has a helper that remembers passwords for a while. */
  readonly leavesHelpers?: boolean
}

export type ProgramEnd =
  | { readonly kind: 'not-started'; readonly message: string }
  | { readonly kind: 'timeout' | 'aborted' | 'stopped' }
  /** Without a code the program was ended from outside. */
  | { readonly kind: 'exited'; readonly code: number | null }

type Leftovers = 'none' | 'ended' | 'running'

export interface ProgramRun {
  readonly end: ProgramEnd
  readonly stdout: ProgramOutput
  readonly stderr: ProgramOutput
  /** What became of what the program had left running, if it had. */
  readonly leftovers: Leftovers
}

/**
 * Runs a program without a shell until it exits, with all that it started in its group.
 */
export async function runProgram(call: ProgramCall): Promise<ProgramRun> {
  const { file, args, cwd, env, signal } = call
  const stdout = new ProgramOutput()
  const stderr = new ProgramOutput()
  const ended = (end: ProgramEnd, leftovers: Leftovers = 'none') => ({ end, stdout, stderr, leftovers })

  // A short program is done before it can be killed.
  if (signal.aborted) return ended({ kind: 'aborted' })
  if (call.stopped?.aborted) return ended({ kind: 'stopped' })
  let program: ChildProgram
  try {
    program = await ChildProgram.start({
      file,
      args,
      cwd,
      env,
      onOutput: stdout.add,
      onErrorOutput: stderr.add,
    })
  } catch (error) {
    return ended({ kind: 'not-started', message: messageOf(causesOf(error).at(-1)) })
  }

  // Nobody is there to type: a program that asks would wait for ever.
  program.closeInput()
  let stopped: 'timeout' | 'aborted' | 'stopped' | undefined
  const stop = (reason: NonNullable<typeof stopped>, graceMs = 0) => {
    stopped ??= reason
    void program.end(graceMs)
  }
  const abort = () => stop('aborted')
  const stopByUser = () => stop('stopped', GRACE_MS)
  const timer = setTimeout(() => stop('timeout'), call.timeoutSeconds * 1000).unref()
  signal.addEventListener('abort', abort)
  call.stopped?.addEventListener('abort', stopByUser)
  const { code } = await program.exited
  clearTimeout(timer)
  signal.removeEventListener('abort', abort)
  call.stopped?.removeEventListener('abort', stopByUser)
  if (stopped) return ended({ kind: stopped })
  // Nobody could stop it later.
  const goesOn = !call.leavesHelpers && !(await until(() => !program.lives(), LAST_STEPS_MS))
  const hasLeftovers = goesOn || (await within(program.closed, 0)) === 'timeout'
  if (!hasLeftovers) return ended({ kind: 'exited', code })
  return ended({ kind: 'exited', code }, (await program.end()) ? 'ended' : 'running')
}
