import { spawn } from 'node:child_process'
import { isWindows } from './operatingSystem.ts'

/** Ends a process at once, on Windows with everything that it started. A process that is gone already is fine. */
export function killTree(pid: number | undefined, run = spawn): void {
  if (pid === undefined) return
  if (isWindows()) {
    const options = { windowsHide: true, stdio: 'ignore' } as const
    run('taskkill', ['/PID', String(pid), '/T', '/F'], options).on('error', () => {})
    return
  }
  try {
    process.kill(pid, 'SIGKILL')
  } catch {}
}
