import { once } from 'node:events'
import { inspect } from 'node:util'
import { Worker } from 'node:worker_threads'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

const INTERVAL_MS = 2_000
/** What SQLite does by itself, in pages of 4 KiB. */
const ALONE = 1_000
/** Only so much work that the thread falls behind reaches this. */
const BESIDE_THREAD = 16_000

/** Moves commits into the database beside the main thread, which would stand still for the disk every few seconds. */
export function checkpointPart({ store, engine, paths, log }: Core): ServicePart {
  let thread: Worker | undefined
  let timer: NodeJS.Timeout | undefined
  const checkpoint = () => {
    timer = undefined
    thread?.postMessage('checkpoint')
  }
  return {
    name: 'database upkeep',
    start() {
      // The build puts it beside the program.
      thread = new Worker(new URL('checkpointThread.js', import.meta.url), { workerData: paths.db })
      thread.unref()
      thread.once('online', () => store.checkpointAfter(BESIDE_THREAD))
      thread.once('error', error => {
        thread = undefined
        // An error of SQLite's keeps only its code on the way here.
        log.warn(`database upkeep goes on in the main thread: ${inspect(error)}`)
        store.checkpointAfter(ALONE)
      })
      // Nearly all that is written comes from tasks at work.
      engine.subscribe(() => {
        timer ??= setTimeout(checkpoint, INTERVAL_MS).unref()
      })
    },
    async stop() {
      clearTimeout(timer)
      if (!thread) return
      const ended = once(thread, 'exit')
      thread.postMessage('end')
      await ended
    },
  }
}
