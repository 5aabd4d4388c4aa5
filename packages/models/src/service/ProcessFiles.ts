import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { isRecord, isWindows, type Logger } from '@velmora/ground'
import { execProbe } from '../hardware/execProbe.ts'

/** Ends a process, if it is a model server, and tells whether it did. */
export type KillStale = (pid: number) => Promise<boolean>

/**
 * Notes which model servers run, so that those of a Velmora that crashed can be ended: each holds gigabytes of memory.
 * The notes are small and must keep their order, so they are written at once. A failure to write them is no loss now.
 */
export class ProcessFiles {
  readonly #main: string
  readonly #companions: string

  constructor(dir: string) {
    this.#main = join(dir, 'llama-server.pid')
    this.#companions = join(dir, 'companions.pid.json')
  }

  noteMain(server: { readonly pid: number; readonly serverPath: string } | undefined): void {
    write(this.#main, server)
  }

  noteCompanions(pids: readonly number[]): void {
    write(this.#companions, pids.length > 0 ? pids : undefined)
  }

  async endLeftovers(kill: KillStale, log: Logger): Promise<void> {
    const companions = take(this.#companions)
    for (const pid of Array.isArray(companions) ? companions : []) if (isProcessId(pid)) await kill(pid)
    const main = take(this.#main)
    const pid = isRecord(main) ? main.pid : undefined
    if (isProcessId(pid) && (await kill(pid)))
      log.info(`models: stopped a llama-server (pid ${pid}) left over from an earlier run`)
  }
}

export const killStaleDefault: KillStale = async pid => {
  if (!(await commandOf(pid)).toLowerCase().includes('llama-server')) return false
  try {
    return process.kill(pid)
  } catch {
    return false
  }
}

/** What the process runs; empty when that can't be told. The id may long belong to another program. */
async function commandOf(pid: number): Promise<string> {
  if (process.platform === 'linux') return readFile(`/proc/${pid}/cmdline`, 'utf8').catch(() => '')
  const [program, args] = isWindows()
    ? ['tasklist.exe', ['/FI', `PID eq ${pid}`, '/FO', 'CSV', '/NH']]
    : ['ps', ['-o', 'args=', '-p', String(pid)]]
  return (await execProbe(program, args, 5_000)).stdout
}

/** Zero and below would reach whole groups of processes. */
function isProcessId(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) > 0
}

function write(file: string, content: unknown): void {
  try {
    if (content === undefined) rmSync(file, { force: true })
    else writeFileSync(file, JSON.stringify(content))
  } catch {}
}

/** Reads and deletes it. */
function take(file: string): unknown {
  try {
    const content: unknown = JSON.parse(readFileSync(file, 'utf8'))
    rmSync(file)
    return content
  } catch {
    return undefined
  }
}
