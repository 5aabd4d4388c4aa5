import { Worker } from 'node:worker_threads'
import { messageOf } from '@velmora/ground'
import { EventListeners } from '../EventListeners.ts'
import type { Off } from '../platform.ts'
import { type News, type Order, THREAD, THREAD_ENDED, type ThreadData, WAKE, WORK_ENDED } from './messages.ts'
import { user32 } from './user32.ts'

const QUIT = 0x0012
const MAX_THREAD_END_MS = 2000

type NewsOf = { readonly [Kind in News['tell']]: Extract<News, { tell: Kind }> }

/** The application's end of the message window, which lives in a thread of its own from the first use on. */
export class MessageWindow {
  readonly #warn: (text: string) => void
  readonly #listeners = new EventListeners<NewsOf>()
  readonly #waiting = new Map<number, (done: boolean) => void>()
  #thread: Promise<{ worker: Worker; window: number } | null> | undefined
  #orders = 0

  constructor(warn: (text: string) => void) {
    this.#warn = warn
  }

  on<Kind extends News['tell']>(kind: Kind, listener: (news: NewsOf[Kind]) => void): Off {
    void this.#start()
    return this.#listeners.on(kind, listener)
  }

  /** Whether Windows did it. Orders are carried out one after the other. */
  async order(order: Order): Promise<boolean> {
    const thread = await this.#start()
    if (!thread) return false
    return new Promise(resolve => {
      const id = ++this.#orders
      this.#waiting.set(id, resolve)
      thread.worker.postMessage({ id, order })
      user32().postMessage(thread.window, WAKE, 0, 0)
    })
  }

  #start() {
    this.#thread ??= this.#open().catch(error => {
      this.#warn(`Windows gives no stop shortcut, tray icon and notifications: ${messageOf(error)}`)
      return null
    })
    return this.#thread
  }

  #open(): Promise<{ worker: Worker; window: number }> {
    const ends = new Int32Array(new SharedArrayBuffer(12))
    const workerData: ThreadData = { ends }
    // The build puts it beside the program.
    const worker = new Worker(new URL('messageThread.js', import.meta.url), { workerData })
    worker.unref()
    const end = () => endThread(ends)
    process.once('exit', end)
    return new Promise((resolve, reject) => {
      worker.on('error', error => {
        process.off('exit', end)
        reject(error)
      })
      worker.on('message', (news: News) => {
        if (news.tell === 'ready') resolve({ worker, window: news.window })
        else if (news.tell === 'answer') {
          this.#waiting.get(news.order)?.(news.done)
          this.#waiting.delete(news.order)
        } else this.#listeners.emit(news.tell, news as never)
      })
    })
  }
}

/**
 * The process can't end while its thread waits for messages, and crashes when Windows still calls the thread's code
 * while that is taken down.
 */
function endThread(ends: Int32Array): void {
  Atomics.store(ends, WORK_ENDED, 1)
  Atomics.notify(ends, WORK_ENDED)
  const thread = Atomics.load(ends, THREAD) >>> 0
  if (thread) user32().postToThread(thread, QUIT, 0, 0)
  Atomics.wait(ends, THREAD_ENDED, 0, MAX_THREAD_END_MS)
}
