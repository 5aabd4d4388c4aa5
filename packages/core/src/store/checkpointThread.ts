import { parentPort, workerData } from 'node:worker_threads'
import Sqlite from 'better-sqlite3'

/**
 * A thread that moves what was committed from the log into the database, given by its path, so that the program need
 * not wait for the disk.
 */
const database = new Sqlite(workerData)
// The log is on the disk before anything of it reaches the database.
database.pragma('synchronous = NORMAL')
parentPort?.on('message', (order: 'checkpoint' | 'end') => {
  if (order === 'checkpoint') {
    try {
      database.pragma('wal_checkpoint(PASSIVE)')
    } catch {
      // The disk is full, perhaps. Nothing is lost, and the next order tries again.
    }
    return
  }
  database.close()
  parentPort?.close()
})
