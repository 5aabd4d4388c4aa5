import { spawn } from 'node:child_process'
import type { Writable } from 'node:stream'
import { isWindows } from './operatingSystem.ts'

/** Hears in each line which groups run now. Its input ends with this application, and then it ends them. */
const WATCH =
  'while read -r groups; do running=$groups; done; for group in $running; do kill -s KILL -- "-$group"; done'

let watcher: Writable | undefined

/**
 * Has these groups of processes end when this application is killed or crashes, and so can't end them itself. They take
 * the place of those that were named before. Windows has no such groups.
 */
export function endWhenKilled(groups: readonly number[]): void {
  if (isWindows()) return
  watcher ??= startWatcher()
  watcher?.write(`${groups.join(' ')}\n`)
}

function startWatcher(): Writable | undefined {
  // What ends this application's own group must not end the watcher first, and it keeps no drive from being taken out.
  const started = spawn('/bin/sh', ['-c', WATCH], {
    cwd: '/',
    env: {},
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  const forget = () => {
    if (watcher === started.stdin) watcher = undefined
  }
  started.on('error', forget)
  // Where too many files or programs are open, there is none until the next program starts or ends.
  if (started.pid === undefined) return undefined
  started.on('exit', forget)
  started.stdin.on('error', forget)
  started.unref()
  return started.stdin
}
