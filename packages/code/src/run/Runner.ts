import { randomBytes } from 'node:crypto'
import { delimiter } from 'node:path'
import {
  ChildProgram,
  isWindows,
  messageOf,
  type ProgramStart,
  programFolders,
  programPath,
  readPathAgain,
  within,
} from '@velmora/ground'
import type { RunEvent, RunQuestion } from '../types/index.ts'
import type { Asking, AskProgram } from './AskProgram.ts'
import { CommandOutput } from './CommandOutput.ts'
import { onlyTalks } from './onlyTalks.ts'
import { shellFor } from './shellFor.ts'

const GRACE_MS = 5_000
/** What shells say of a program that isn't there. */
const NOT_FOUND = 127
/** Git takes every text as it is. An editor would wait for keys that nobody can press. */
const NO_EDITOR = ':'

export interface RunResult {
  /** None when a signal ended the command, or when it could not start. */
  readonly code: number | null
  /** The last 200,000 characters that it wrote. */
  readonly output: string
}

export interface CollectedRun extends RunResult {
  readonly timedOut: boolean
}

export interface Run {
  readonly runId: string
  /** Never fails. */
  readonly completion: Promise<RunResult>
}

interface ActiveRun {
  /** None when it could not start. */
  readonly program: Promise<ChildProgram | undefined>
  /** Ends the run now, whoever still holds its output open. */
  readonly giveUp: () => void
  readonly asking: Promise<Asking | undefined>
}

export interface StartOptions {
  /** What the user sees in place of the command. */
  readonly label?: string | undefined
  /** What the command stands for; without it, a line for the user's shell. */
  readonly program?: Program | undefined
  /** Its programs may ask the user for passwords and texts, since the user has started it. */
  readonly mayAsk?: boolean
  /** The user hasn't started it: it takes nothing for a program that only lies in the project under the right name. */
  readonly byItself?: boolean
}

/** Runs command lines in the user's shell and tells what they do. */
export class Runner {
  readonly #emit: (event: RunEvent) => void
  readonly #ask: AskProgram | undefined
  readonly #runs = new Map<string, ActiveRun>()

  /** Without `ask`, nobody is asked anything. */
  constructor(emit: (event: RunEvent) => void, ask?: AskProgram) {
    this.#emit = emit
    this.#ask = ask
  }

  start(command: string, cwd: string, options: StartOptions = {}): Run {
    const { label = command, program, mayAsk = false, byItself = false } = options
    const runId = `run_${randomBytes(6).toString('hex')}`
    const began = performance.now()
    const output = new CommandOutput(data => this.#emit({ runId, t: 'data', data }))
    this.#emit({ runId, t: 'start', command, label, cwd })
    const asking = mayAsk ? this.#openAsking(runId, output) : Promise.resolve(undefined)
    const started = asking.then(ways => {
      return program
        ? startProgram(program, cwd, output, ways?.env)
        : startProgram({ command, byItself }, cwd, output, {
            ...ways?.env,
            GIT_EDITOR: ways?.editor ?? NO_EDITOR,
          })
    })
    const givenUp = new Promise<null>(resolve => {
      this.#runs.set(runId, { program: started, asking, giveUp: () => resolve(null) })
    })
    const end = async (): Promise<RunResult> => {
      const code = await Promise.race([started.then(codeOf), givenUp])
      output.end()
      ;(await asking)?.end()
      if (code === NOT_FOUND) readPathAgain()
      this.#runs.delete(runId)
      this.#emit({ runId, t: 'exit', code, ms: Math.round(performance.now() - began) })
      return { code, output: output.tail }
    }
    return { runId, completion: end() }
  }

  /** Writes to the command's standard input, if it still runs. */
  async input(runId: string, text: string): Promise<void> {
    const program = await this.#runs.get(runId)?.program
    program?.write(text)
  }

  async answer(runId: string, questionId: string, text: string | null): Promise<void> {
    const asking = await this.#runs.get(runId)?.asking
    asking?.answer(questionId, text)
  }

  async #openAsking(runId: string, output: CommandOutput): Promise<Asking | undefined> {
    const tell = (question: RunQuestion | null) => {
      // As in a terminal, where one can read later what was asked.
      if (question?.draft === null) output.add(`${question.text}\n`)
      this.#emit({ runId, t: 'ask', question })
    }
    // The command itself can do without.
    return this.#ask?.open(tell).catch(() => undefined)
  }

  /** Asks the command and everything that it started to end. */
  async kill(runId: string): Promise<void> {
    const program = await this.#runs.get(runId)?.program
    program?.ask()
  }

  async killAll(): Promise<void> {
    await Promise.all([...this.#runs.keys()].map(runId => this.kill(runId)))
  }

  /** Runs a command to its end, which comes soon after the time is over or the signal fires, whatever it does. */
  async collect(
    command: string,
    cwd: string,
    limitMs: number,
    signal?: AbortSignal,
    label?: string,
  ): Promise<CollectedRun> {
    signal?.throwIfAborted()
    const { runId, completion } = this.start(command, cwd, { label })
    let timedOut = false
    const stop = () => void this.end({ runId, completion })
    const timer = setTimeout(() => {
      timedOut = true
      stop()
    }, limitMs)
    signal?.addEventListener('abort', stop)
    try {
      return { ...(await completion), timedOut }
    } finally {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
    }
  }

  /** Ends a run soon, whatever it does. */
  async end({ runId, completion }: Run): Promise<void> {
    const run = this.#runs.get(runId)
    await this.kill(runId)
    if ((await within(completion, GRACE_MS)) !== 'timeout') return
    run?.giveUp()
    await (await run?.program)?.end()
  }
}

type Program = Pick<ProgramStart, 'file' | 'args' | 'verbatim'> & { readonly env?: NodeJS.ProcessEnv }

/** Gives nothing when the program can't start or would be of no use; the output then says why. */
async function startProgram(
  what: Program | { readonly command: string; readonly byItself: boolean },
  cwd: string,
  output: CommandOutput,
  more: NodeJS.ProcessEnv = {},
): Promise<ChildProgram | undefined> {
  const hint = 'command' in what ? onlyTalks(what.command) : undefined
  if (hint) {
    output.add(`${hint}\r\n`)
    return undefined
  }
  const { env, ...program }: Program = 'command' in what ? await inShell(what) : what
  try {
    const child = await ChildProgram.start({
      ...program,
      cwd,
      env: { ...env, ...more, FORCE_COLOR: '1', CLICOLOR_FORCE: '1', TERM: 'xterm-256color' },
      onOutput: output.stream(),
      onErrorOutput: output.stream(),
    })
    output.source = child
    return child
  } catch (error) {
    output.add(`\r\n${messageOf(error)}\r\n`)
    return undefined
  }
}

async function inShell({ command, byItself }: { readonly command: string; readonly byItself: boolean }) {
  const path = byItself ? (await programFolders()).join(delimiter) : await programPath()
  // Python would take a module of the project for the one that is meant.
  const isModule = byItself && /^python\S*\s+-m\s/.test(command)
  const env = { ...process.env, PATH: path, ...(isModule && { PYTHONSAFEPATH: '1' }) }
  return { ...shellFor(inPath(command, path)), env }
}

/** A shell that logs in begins with the system's own folders. */
function inPath(command: string, path: string): string {
  return isWindows() ? command : `export PATH='${path.replaceAll("'", "'\\''")}'; ${command}`
}

async function codeOf(program: ChildProgram | undefined): Promise<number | null> {
  if (!program) return null
  await program.closed
  return (await program.exited).code
}
