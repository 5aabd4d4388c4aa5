import { createHash } from 'node:crypto'
import { realpathSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

/** Longer than an orderly end takes. */
const WAIT_MS = 20_000
const ANSWER_TIMEOUT_MS = 5000

/**
 * Makes this process the only one on a data folder. When another one already is, tells it that it was started again,
 * and gives null. `onSecondStart` says false when this process is about to end; the new one then waits for that.
 */
export async function claimInstance(dataDir: string, onSecondStart: () => boolean): Promise<Server | null> {
  const address = addressFor(realpathSync(dataDir))
  for (const end = Date.now() + WAIT_MS; Date.now() < end; ) {
    const server = await listen(address, onSecondStart)
    if (server) return server
    if (await greet(address)) return null
    // What a process left behind that had no time to clean up. Elsewhere the system does it.
    if (process.platform === 'darwin') rmSync(address, { force: true })
    await setTimeout(100)
  }
  throw new Error('Velmora is already running but does not answer. End it, then start Velmora again.')
}

/** The system frees a name like these when its process ends; macOS only knows files. */
function addressFor(folder: string): string {
  const name = `velmora-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  return process.platform === 'darwin' ? join(folder, 'instance') : `\0${name}`
}

function listen(address: string, onSecondStart: () => boolean): Promise<Server | null> {
  return new Promise((resolve, reject) => {
    const server = createServer(socket => {
      socket.on('error', () => socket.destroy())
      socket.end(onSecondStart() ? 'here' : '')
    })
    server.on('error', (error: NodeJS.ErrnoException) => {
      if (error.code === 'EADDRINUSE') resolve(null)
      else reject(error)
    })
    server.listen(address, () => resolve(server))
    server.unref()
  })
}

/** False when the other process is ending, or has ended. */
function greet(address: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect(address)
    socket.setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.on('data', () => resolve(true))
    socket.on('error', () => resolve(false))
    socket.on('close', () => resolve(false))
  })
}
