import { createHash } from 'node:crypto'
import { openSync, realpathSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { setTimeout } from 'node:timers/promises'
import { isRecord, messageOf } from '@velmora/ground'

/** Longer than an orderly end takes. */
const WAIT_MS = 20_000
const ANSWER_TIMEOUT_MS = 5000
/** What SQLite says of a file that another process has locked. */
const BUSY = 5

/**
 * Makes this process the only one on a data folder. When another one already is, tells it that it was started again,
 * and gives null. `onSecondStart` says false when this process is about to end; the new one then waits for that.
 */
export async function claimInstance(dataDir: string, onSecondStart: () => boolean): Promise<Server | null> {
  const folder = realpathSync(dataDir)
  const address = addressFor(folder)
  for (const end = Date.now() + WAIT_MS; Date.now() < end; ) {
    const lock = lockIn(folder)
    if (lock) return listen(address, onSecondStart, lock)
    if (await greet(address)) return null
    await setTimeout(100)
  }
  throw new Error('Velmora is already running but does not answer. End it, then start Velmora again.')
}

/**
 * A lock that the system frees when its process ends, however it ends. It lies in the data folder, where no other user
 * of the computer can take it to keep Velmora from starting. Node has no such locks, but SQLite has.
 */
function lockIn(folder: string): DatabaseSync | null {
  const file = join(folder, 'instance.lock')
  let lock: DatabaseSync | undefined
  try {
    lock = new DatabaseSync(file)
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE')
    return lock
  } catch (error) {
    lock?.close()
    if (isRecord(error) && error.errcode === BUSY) return null
    throw new Error(
      `Velmora cannot use the file ${file} (${messageOf(error)}). Let it write there, or delete the file: it holds nothing of yours.`,
      { cause: error },
    )
  }
}

/** Where the process that has the lock hears of other starts. */
function addressFor(folder: string): string {
  if (process.platform === 'win32')
    return `\\\\.\\pipe\\velmora-${createHash('sha256').update(folder).digest('hex').slice(0, 32)}`
  // An address has room for about a hundred characters, and the folder's path may be longer.
  const short = process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}` : folder
  return join(short, 'instance')
}

function listen(address: string, onSecondStart: () => boolean, lock: DatabaseSync): Promise<Server> {
  // A process that had no time to clean up leaves it behind.
  if (process.platform !== 'win32') rmSync(address, { force: true })
  return new Promise(resolve => {
    const server = createServer(socket => {
      socket.on('error', () => socket.destroy())
      socket.end(onSecondStart() ? 'here' : '')
    })
    // On Windows another user of the computer can take the address first. The lock holds without it.
    server.on('error', () => resolve(server))
    server.on('close', () => lock.close())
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
