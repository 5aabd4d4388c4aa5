import { ChildProgram, causesOf, messageOf, scrubEnv } from '@velmora/ground'

interface ProgramCall {
  readonly file: string
  readonly args: readonly string[]
  readonly cwd: string
  readonly timeoutSeconds: number
  /** Both streams together. */
  readonly maxOutputBytes: number
  readonly signal: AbortSignal
  readonly onTimeout: () => void
}

export type ProgramEnd =
  | { readonly kind: 'not-started'; readonly message: string }
  | { readonly kind: 'timeout' | 'aborted' }
  /** Without a code the program was ended from outside. */
  | { readonly kind: 'exited'; readonly code: number | null }

interface ProgramRun {
  readonly end: ProgramEnd
  readonly stdout: string
  readonly stderr: string
  readonly truncated: boolean
}

/** Runs a program without a shell until its output ends. Output beyond the limit is read and dropped. */
export async function runProgram(call: ProgramCall): Promise<ProgramRun> {
  const { file, args, cwd, signal } = call
  const stdout: Buffer[] = []
  const stderr: Buffer[] = []
  let room = call.maxOutputBytes
  let truncated = false
  const keepIn = (kept: Buffer[]) => (chunk: Buffer) => {
    truncated ||= chunk.length > room
    if (room > 0) kept.push(chunk.subarray(0, room))
    room = Math.max(room - chunk.length, 0)
  }
  const ended = (end: ProgramEnd) => ({ end, stdout: textOf(stdout), stderr: textOf(stderr), truncated })

  // A short program is done before it can be killed.
  if (signal.aborted) return ended({ kind: 'aborted' })
  let program: ChildProgram
  try {
    // Its input stays open and empty, so a program that asks waits for the time-out.
    program = await ChildProgram.start({
      file,
      args,
      cwd,
      env: scrubEnv(process.env),
      onOutput: keepIn(stdout),
      onErrorOutput: keepIn(stderr),
    })
  } catch (error) {
    return ended({ kind: 'not-started', message: messageOf(causesOf(error).at(-1)) })
  }

  let stopped: 'timeout' | 'aborted' | undefined
  const stop = (reason: 'timeout' | 'aborted') => {
    stopped ??= reason
    void program.end()
  }
  const abort = () => stop('aborted')
  const timer = setTimeout(() => {
    call.onTimeout()
    stop('timeout')
  }, call.timeoutSeconds * 1000).unref()
  signal.addEventListener('abort', abort)
  await program.closed
  clearTimeout(timer)
  signal.removeEventListener('abort', abort)
  const { code } = await program.exited
  return ended(stopped ? { kind: stopped } : { kind: 'exited', code })
}

function textOf(chunks: readonly Buffer[]): string {
  return Buffer.concat(chunks).toString('utf8')
}
