import { appendFileSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { defaultRedactor, type Logger } from '@velmora/ground'

const MAX_BYTES = 2 * 1024 * 1024

/** Appends to main.log; a file that has grown too large is put aside at the first line of a run. */
export function createLogger(dir: string): Logger {
  const file = join(dir, 'main.log')
  let checked = false

  function write(level: string, message: string): void {
    try {
      if (!checked) {
        checked = true
        setAside(file, join(dir, 'main.previous.log'))
      }
      const time = new Date().toISOString()
      appendFileSync(file, `${time} ${level.padEnd(5)} ${defaultRedactor.redact(message)}\n`)
    } catch {
      // A full disk or a missing folder must not stop what is being logged.
    }
  }

  return {
    info: message => write('info', message),
    warn: message => write('warn', message),
    error: (message, error) =>
      write('error', error === undefined ? message : `${message}: ${describe(error)}`),
  }
}

function setAside(file: string, previous: string): void {
  try {
    if (statSync(file).size > MAX_BYTES) renameSync(file, previous)
  } catch {
    // There is no file yet.
  }
}

function describe(error: unknown): string {
  return error instanceof Error ? error.stack || error.message : String(error)
}
