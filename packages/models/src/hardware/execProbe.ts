import { execFile } from 'node:child_process'
import { messageOf } from '@velmora/ground'

/** What a short-lived program gave. */
export interface ProbeResult {
  /** It ran, ended well and in time, and did not write too much. */
  readonly ok: boolean
  readonly stdout: string
  readonly stderr: string
  /** Why it failed: the system's code, the exit status, or a message. */
  readonly error?: string
}

export type RunProgram = (program: string, args: readonly string[], timeoutMs: number) => Promise<ProbeResult>

const MAX_OUTPUT = 4 * 2 ** 20

/** Runs a program to its end, without a shell or a window. Never fails itself. */
export const execProbe: RunProgram = (program, args, timeoutMs) =>
  new Promise(resolve => {
    const options = { timeout: timeoutMs, maxBuffer: MAX_OUTPUT, windowsHide: true }
    try {
      execFile(program, args, options, (error, stdout, stderr) => {
        // A program that ran out of time has no code.
        if (error) resolve({ ok: false, stdout, stderr, error: String(error.code ?? error.message) })
        else resolve({ ok: true, stdout, stderr })
      })
    } catch (error) {
      resolve({ ok: false, stdout: '', stderr: '', error: messageOf(error) })
    }
  })
