import { DatabaseSync } from 'node:sqlite'
import { parentPort, workerData } from 'node:worker_threads'

/**
 * A thread that moves what was committed from the log into the database, given by its path, so that the program need
 * not wait for the disk.
 */
const database = new DatabaseSync(workerData, { timeout: 5000 })
// The log is on the disk before anything of it reaches the database.
database.exec('PRAGMA synchronous = NORMAL')
parentPort?.on('message', (order: 'checkpoint' | 'end') => {
  if (order === 'checkpoint') {
    try {
      database.exec('PRAGMA wal_checkpoint(PASSIVE)')
    } catch {
      // The disk is full, perhaps. Nothing is lost, and the next order tries again.
    }
    return
  }
  database.close()
  parentPort?.close()
})
