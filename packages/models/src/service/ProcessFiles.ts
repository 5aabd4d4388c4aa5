import { readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, killTree, type Logger } from '@velmora/ground'
import type { LlamaServerStatus } from '../server/LlamaServer.ts'
import { type RunningServer, runningServers } from './runningServers.ts'

/** What is noted of a server: its process id or, while it has none, the port that it will listen on. */
type Trace = Partial<Pick<LlamaServerStatus, 'pid' | 'port'>>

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

  noteMain(server: (Trace & { readonly serverPath: string }) | undefined): void {
    write(this.#main, server && { ...traceOf(server), serverPath: server.serverPath })
  }

  noteCompanions(servers: readonly Trace[]): void {
    const traces = servers.map(traceOf).filter(({ pid, port }) => pid || port)
    write(this.#companions, traces.length > 0 ? traces.map(({ pid, port }) => pid ?? { port }) : undefined)
  }

  async endLeftovers(log: Logger): Promise<void> {
    const [main, companions] = [take(this.#main), take(this.#companions)]
    const noted = [main, ...(Array.isArray(companions) ? companions : [])].filter(Boolean)
    if (noted.length === 0) return
    for (const server of await runningServers()) {
      if (!noted.some(trace => isOf(trace, server))) continue
      // It has nothing to keep, and may hang.
      killTree(server.pid)
      log.info(`models: stopped a llama-server (pid ${server.pid}) left over from an earlier run`)
    }
  }
}

/** The port tells of a server that was started, but had no time to be noted with its process id. */
function traceOf({ pid, port }: Trace): Trace {
  return pid === undefined ? { port } : { pid }
}

function isOf(trace: unknown, { pid, command }: RunningServer): boolean {
  if (!isRecord(trace)) return trace === pid
  return trace.pid === pid || command.includes(` --port ${trace.port} `)
}

/** The file is whole at every moment, whenever Velmora is killed. */
function write(file: string, content: unknown): void {
  try {
    if (content === undefined) rmSync(file, { force: true })
    else {
      writeFileSync(`${file}.new`, JSON.stringify(content))
      renameSync(`${file}.new`, file)
    }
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
