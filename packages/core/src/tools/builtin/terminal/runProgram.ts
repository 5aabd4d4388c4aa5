import { type ChildProcess, spawn } from 'node:child_process'
import { killTree, messageOf } from '@velmora/ground'
import { scrubEnv } from './scrubEnv.ts'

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
  // A short program is done before it can be killed.
  if (call.signal.aborted) return { end: { kind: 'aborted' }, stdout: '', stderr: '', truncated: false }
  const stdout: Buffer[] = []
  const stderr: Buffer[] = []
  let room = call.maxOutputBytes
  let truncated = false
  const keepIn = (kept: Buffer[]) => (chunk: Buffer) => {
    truncated ||= chunk.length > room
    if (room > 0) kept.push(chunk.subarray(0, room))
    room = Math.max(room - chunk.length, 0)
  }

  let child: ChildProcess | undefined
  let stopped: 'timeout' | 'aborted' | undefined
  const stop = (reason: 'timeout' | 'aborted') => {
    stopped ??= reason
    // Something that it started may hold the output open after it; its id may belong to another program by then.
    if (child?.exitCode === null && child.signalCode === null) killTree(child.pid)
  }
  const abort = () => stop('aborted')
  const timer = setTimeout(() => {
    call.onTimeout()
    stop('timeout')
  }, call.timeoutSeconds * 1000).unref()

  const end = await new Promise<ProgramEnd>((resolve, reject) => {
    const { file, args, cwd, signal } = call
    // Its input stays open and empty, so a program that asks waits for the time-out.
    child = spawn(file, args, { cwd, env: scrubEnv(process.env), windowsHide: true })
    child.once('error', reject)
    child.once('close', code => resolve(stopped ? { kind: stopped } : { kind: 'exited', code }))
    // Missing when too many files are open already.
    child.stdout?.on('data', keepIn(stdout))
    child.stderr?.on('data', keepIn(stderr))
    signal.addEventListener('abort', abort)
  }).catch((error): ProgramEnd => ({ kind: 'not-started', message: messageOf(error) }))
  clearTimeout(timer)
  call.signal.removeEventListener('abort', abort)
  return { end, stdout: textOf(stdout), stderr: textOf(stderr), truncated }
}

function textOf(chunks: readonly Buffer[]): string {
  return Buffer.concat(chunks).toString('utf8')
}
