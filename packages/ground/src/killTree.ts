import { type SpawnOptions, spawn } from 'node:child_process'
import { isWindows } from './operatingSystem.ts'

type StartProgram = (
  program: string,
  args: readonly string[],
  options: SpawnOptions,
) => { on(event: 'error', listener: () => void): unknown }

/**
 * Ends a process at once: on Windows with everything that it started, elsewhere with the group that it leads, if it
 * was started with one. A process that is gone already is fine.
 */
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
  if (signalGroup(pid, 'SIGKILL')) return
  try {
    process.kill(pid, 'SIGKILL')
  } catch {}
}

/** Whether the process leads a group that got the signal; 0 only asks. Windows has no such groups. */
export function signalGroup(pid: number, signal: NodeJS.Signals | 0): boolean {
  // The system takes 0 for this program's own group, and 1 for every process of the user.
  if (isWindows() || pid <= 1) return false
  try {
    return process.kill(-pid, signal)
  } catch {
    return false
  }
}
