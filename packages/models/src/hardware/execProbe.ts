import { execFile } from 'node:child_process'
import { limitTime, messageOf } from '@velmora/ground'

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
    const { signal, release } = limitTime(undefined, timeoutMs)
    try {
      const options = { signal, killSignal: 'SIGKILL', maxBuffer: MAX_OUTPUT, windowsHide: true } as const
      execFile(program, args, options, (error, stdout, stderr) => {
        release()
        if (!error) return resolve({ ok: true, stdout, stderr })
        const reason = signal.aborted ? 'it took too long' : String(error.code ?? error.message)
        resolve({ ok: false, stdout, stderr, error: reason })
      })
    } catch (error) {
      release()
      resolve({ ok: false, stdout: '', stderr: '', error: messageOf(error) })
    }
  })
