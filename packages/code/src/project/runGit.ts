import { ChildProgram, type GitSetting, gitEnvironment, messageOf, within } from '@velmora/ground'

const TIME_MS = 15_000
/** Git needs a moment to take its locks away; one that stays would block the repository. */
const GRACE_MS = 2_000
const MAX_OUTPUT = 16 * 1024 * 1024

export interface GitResult {
  /** Git ran, succeeded, and kept to the limits. */
  readonly ok: boolean
  readonly out: string
  /** The same, as git wrote it. */
  readonly bytes: Buffer
  readonly err: string
}

/** What holds for one run of git, whatever the repository says. */
export interface GitRules {
  readonly settings?: readonly GitSetting[]
  /** Whether it may ask servers, which a repository can have answered by any program. */
  readonly mayAskServers?: boolean
  readonly timeMs?: number
  readonly input?: string
}

/** Runs the user's git without a shell. */
export async function git(
  folder: string,
  args: readonly string[],
  { settings, mayAskServers = true, timeMs = TIME_MS, input = '' }: GitRules = {},
): Promise<GitResult> {
  const streams = { out: new Output(), err: new Output() }
  const result = (ok: boolean) => {
    const { bytes } = streams.out
    return { ok, out: bytes.toString(), bytes, err: streams.err.bytes.toString() }
  }
  let program: ChildProgram | undefined
  const hear = (output: Output) => (bytes: Buffer) => {
    // One that writes this much is not worth waiting for.
    if (!output.add(bytes)) void program?.end(GRACE_MS)
  }
  try {
    program = await ChildProgram.start({
      file: 'git',
      args: ['-c', 'core.quotepath=off', ...args],
      cwd: folder,
      env: {
        ...gitEnvironment(process.env, settings),
        // A status that only looks takes no lock, so that it never stands in the way of the user's own git.
        GIT_OPTIONAL_LOCKS: '0',
        ...(!mayAskServers && { GIT_ALLOW_PROTOCOL: 'none' }),
      },
      onOutput: hear(streams.out),
      onErrorOutput: hear(streams.err),
    })
  } catch (error) {
    return { ok: false, out: '', bytes: Buffer.alloc(0), err: messageOf(error) }
  }
  program.write(input)
  // Nobody answers its questions.
  program.closeInput()
  // Its exit alone doesn't say that all it wrote has arrived.
  await within(program.closed, timeMs)
  const isLate = program.running
  if (isLate) await program.end(GRACE_MS)
  const { code } = await program.exited
  return result(code === 0 && !isLate && !streams.out.full && !streams.err.full)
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
