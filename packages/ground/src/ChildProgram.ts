import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { eachLine } from './eachLine.ts'
import { endWhenKilled } from './endWhenKilled.ts'
import { isRecord } from './json.ts'
import { killTree, signalGroup } from './killTree.ts'
import { messageOf } from './messageOf.ts'
import { isWindows } from './operatingSystem.ts'
import { holdersOf, outputsOf } from './outputHolders.ts'
import { UserError } from './UserError.ts'
import { until, within } from './waiting.ts'

export interface ProgramStart {
  readonly file: string
  readonly args?: readonly string[]
  readonly cwd?: string
  /** All that the program gets of an environment; usually `scrubEnv(process.env)` with some additions. */
  readonly env: NodeJS.ProcessEnv
  /** Hands the arguments over unquoted on Windows, as its command shell wants them. */
  readonly verbatim?: boolean
  /** What the program writes, in pieces or line by line. What nobody hears is dropped. */
  readonly onOutput?: (bytes: Buffer) => void
  readonly onLine?: (line: string) => void
  readonly onErrorOutput?: (bytes: Buffer) => void
  readonly onErrorLine?: (line: string) => void
}

export interface ProgramExit {
  /** Nothing when a signal ended the program. */
  readonly code: number | null
  readonly signal: NodeJS.Signals | null
}

const LAST_OUTPUT_MS = 500
const KILL_MS = 2_000
const LEFTOVERS_EVERY_MS = 1_000

/**
 * Ended with this application, however it ends. Only on Windows, those that don't mind that their input closes outlive
 * one that is killed.
 */
const programs = new Set<ChildProgram>()
const watchPrograms = () => endWhenKilled([...programs].map(({ pid }) => pid))
process.on('exit', () => {
  for (const { pid } of programs) killTree(pid)
})

/** A program that runs beside this one, without a shell, until it exits or `end` ends it with all that it started. */
export class ChildProgram {
  readonly pid: number
  /**
   * How the program ended; never fails. Its last output has been heard by then, but something that it left behind
   * may still write.
   */
  readonly exited: Promise<ProgramExit>
  /** The program exited and all its output is heard, also that of what it left behind. */
  readonly closed: Promise<void>
  readonly #child: ChildProcessWithoutNullStreams
  readonly #outputs: ReadonlySet<string>
  #gone = false

  /** Fails with one sentence for the user when the program can't be started. */
  static async start(options: ProgramStart): Promise<ChildProgram> {
    const { file, args = [], cwd, env, verbatim } = options
    try {
      const child = spawn(file, args, {
        cwd,
        env,
        // A group of its own, by which all its descendants can be reached. On Windows this would open a console.
        detached: !isWindows(),
        windowsHide: true,
        windowsVerbatimArguments: verbatim,
      })
      // Without an id it doesn't run, and the reason follows.
      if (child.pid === undefined) throw (await once(child, 'error'))[0]
      return new ChildProgram(child, child.pid, options)
    } catch (error) {
      throw new UserError(`"${file}" could not be started: ${reasonOf(error, cwd)}`, { cause: error })
    }
  }

  private constructor(child: ChildProcessWithoutNullStreams, pid: number, options: ProgramStart) {
    const { onOutput = () => {}, onErrorOutput = () => {}, onLine, onErrorLine } = options
    this.#child = child
    this.pid = pid
    this.#outputs = outputsOf(pid)
    programs.add(this)
    watchPrograms()
    child.stdout.on('data', onOutput)
    child.stderr.on('data', onErrorOutput)
    if (onLine) eachLine(child.stdout, onLine)
    if (onErrorLine) eachLine(child.stderr, onErrorLine)
    // Writing to a program that is ending fails; that it ended is told by `exited`.
    child.stdin.on('error', () => {})
    this.closed = new Promise(resolve => child.once('close', () => resolve()))
    this.exited = new Promise(resolve => {
      child.once('exit', async (code, signal) => {
        programs.delete(this)
        watchPrograms()
        this.#watchLeftovers()
        await within(this.closed, LAST_OUTPUT_MS)
        resolve({ code, signal })
      })
    })
  }

  get running(): boolean {
    return programs.has(this)
  }

  /** Does nothing once the program has ended. */
  write(input: string | Uint8Array): void {
    this.#child.stdin.write(input)
  }

  /** Tells the program that nothing more will come, at which most tool servers end by themselves. */
  closeInput(): void {
    this.#child.stdin.end()
  }

  /** Stops or goes on hearing the output. A program that writes more meanwhile waits, as it would for a terminal. */
  hear(on: boolean): void {
    for (const stream of [this.#child.stdout, this.#child.stderr]) on ? stream.resume() : stream.pause()
  }

  /** Asks the program and all that it started to end, and leaves them their time. Windows can't ask; there it ends them. */
  ask(): void {
    if (this.lives() && !signalGroup(this.pid, 'SIGTERM')) killTree(this.pid)
  }

  /**
   * Ends the program with everything that it started. With a time of grace it is asked first, and killed only if it
   * needs longer; Windows can't ask. Gives whether all are gone: what began a session of its own, as servers do, can be
   * found only on Linux, and only while it still holds the program's output.
   */
  async end(graceMs = 0): Promise<boolean> {
    const asked = graceMs > 0 && this.lives() && signalGroup(this.pid, 'SIGTERM')
    if (asked) await until(() => !this.lives(), graceMs)
    if (this.lives()) killTree(this.pid)
    await within(this.exited, KILL_MS)
    if (!(await this.#isSilent())) for (const pid of await holdersOf(this.#outputs)) killTree(pid)
    const isSilent = await this.#isSilent()
    // What can't be found may hold them open for ever.
    this.#child.stdout.destroy()
    this.#child.stderr.destroy()
    return isSilent
  }

  /** Whether the program lives, or another one of its group. Windows has no groups. */
  lives(): boolean {
    // Once none does, the id may go to another program.
    this.#gone ||= !this.running && !signalGroup(this.pid, 0)
    return !this.#gone
  }

  /** Whether nothing holds the output any more. */
  async #isSilent(): Promise<boolean> {
    return (await within(this.closed, LAST_OUTPUT_MS)) !== 'timeout'
  }

  #watchLeftovers(): void {
    if (this.lives()) setTimeout(() => this.#watchLeftovers(), LEFTOVERS_EVERY_MS).unref()
  }
}

const REASONS: Readonly<Record<string, string>> = {
  ENOENT: 'it was not found. Check that it is installed.',
  EACCES: 'the system does not allow it. Check the permissions of the file.',
  EMFILE: 'too many files are open. Close some programs and try again.',
  ENFILE: 'too many files are open. Close some programs and try again.',
  EAGAIN: 'too many programs are running. Close some and try again.',
}

function reasonOf(error: unknown, cwd: string | undefined): string {
  // The system reports a missing folder as if the program were missing.
  if (cwd !== undefined && !existsSync(cwd)) return `the folder "${cwd}" is missing.`
  const code = isRecord(error) ? String(error.code) : ''
  return REASONS[code] ?? `${messageOf(error)}.`
}
