import { type SpawnOptions, spawn } from 'node:child_process'
import { isWindows } from './operatingSystem.ts'

type StartProgram = (
  program: string,
  args: readonly string[],
  options: SpawnOptions,
) => { on(event: 'error', listener: () => void): unknown }

/** Ends a process at once, on Windows with everything that it started. A process that is gone already is fine. */
export function killTree(pid: number | undefined, start: StartProgram = spawn): void {
  if (pid === undefined) return
  if (isWindows()) {
    const taskkill = start('taskkill', ['/PID', String(pid), '/T', '/F'], {
      windowsHide: true,
      stdio: 'ignore',
    })
    taskkill.on('error', () => {})
    return
  }
  try {
    process.kill(pid, 'SIGKILL')
  } catch {}
}
