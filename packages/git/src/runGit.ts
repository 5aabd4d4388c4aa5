import { ChildProgram, messageOf, within } from '@velmora/ground'

const TIME_MS = 15_000
/** Git needs a moment to take its locks away; one that stays would block the repository. */
const GRACE_MS = 2_000
const MAX_OUTPUT = 16 * 1024 * 1024

/** A run of git as it is to be started, and in no other way. */
export interface GitRun {
  readonly file: string
  readonly args: readonly string[]
  readonly cwd: string
  readonly env: NodeJS.ProcessEnv
}

export interface GitResult {
  /** Git ran, succeeded, and kept to the limits. */
  readonly ok: boolean
  readonly out: string
  /** The same, as git wrote it. */
  readonly bytes: Buffer
  readonly err: string
}

export interface Limits {
  readonly timeMs?: number
  readonly input?: string | undefined
  readonly signal?: AbortSignal | undefined
}

/**
 * Runs git without a shell until it is done. Never fails. It takes any arguments, so only what switches off or judges what
 * a repository brings may call it, which the linter sees to.
 */
export async function runGit(
  run: GitRun,
  { timeMs = TIME_MS, input = '', signal }: Limits = {},
): Promise<GitResult> {
  if (signal?.aborted) return failedGit('Stopped.')
  const [out, err] = [new Output(), new Output()]
  let program: ChildProgram | undefined
  const hear = (output: Output) => (bytes: Buffer) => {
    // One that writes this much is not worth waiting for.
    if (!output.add(bytes)) void program?.end(GRACE_MS)
  }
  try {
    program = await ChildProgram.start({ ...run, onOutput: hear(out), onErrorOutput: hear(err) })
  } catch (error) {
    return failedGit(messageOf(error))
  }
  const stop = () => void program?.end(GRACE_MS)
  signal?.addEventListener('abort', stop)
  program.write(input)
  // Nobody answers its questions.
  program.closeInput()
  // Its exit alone doesn't say that all it wrote has arrived.
  await within(program.closed, timeMs)
  signal?.removeEventListener('abort', stop)
  const isLate = program.running
  if (isLate) await program.end(GRACE_MS)
  const { code } = await program.exited
  const { bytes } = out
  return {
    ok: code === 0 && !isLate && !out.full && !err.full,
    out: bytes.toString(),
    bytes,
    err: err.bytes.toString(),
  }
}

export function failedGit(reason: string): GitResult {
  return { ok: false, out: '', bytes: Buffer.alloc(0), err: reason }
}

class Output {
  readonly #pieces: Buffer[] = []
  #length = 0

  get full(): boolean {
    return this.#length > MAX_OUTPUT
  }

  get bytes(): Buffer {
    return Buffer.concat(this.#pieces)
  }

  /** Whether there was room for it. */
  add(bytes: Buffer): boolean {
    this.#length += bytes.length
    if (!this.full) this.#pieces.push(bytes)
    return !this.full
  }
}
