import { parentPort, workerData } from 'node:worker_threads'
import Sqlite from 'better-sqlite3'

const INTERVAL_MS = 2_000

/**
 * A thread that moves what was committed from the log into the database, given by its path, so that the program need
 * not wait for the disk. Any message ends it.
 */
const database = new Sqlite(workerData)
// The log is on the disk before anything of it reaches the database.
database.pragma('synchronous = NORMAL')
const timer = setInterval(() => database.pragma('wal_checkpoint(PASSIVE)'), INTERVAL_MS)
parentPort?.once('message', () => {
  clearInterval(timer)
  database.close()
})
