import { DownloadError } from '@velmora/download'
import type { Logger } from '@velmora/ground'
import { InvalidInput } from '@velmora/ground/validate'
import type { DownloadTaskView } from '../types/index.ts'
import { describeFailure } from './describeFailure.ts'

/** What a running task may say of itself. */
export interface TaskControl {
  readonly signal: AbortSignal
  readonly view: () => DownloadTaskView
  readonly update: (progress: Partial<DownloadTaskView>) => void
}

type Work = (control: TaskControl) => Promise<void>
type NewTask = Pick<DownloadTaskView, 'key' | 'kind' | 'modelId' | 'variantId' | 'label' | 'total'>

interface DownloadTask {
  view: DownloadTaskView
  readonly work: Work
  /** Present while it runs. */
  stop: AbortController | undefined
  /** Done when it doesn't run any more. Never fails. */
  ended: Promise<void>
}

interface Options {
  readonly log: Logger
  readonly changed: () => void
  /** After each end of a task, however it ended. */
  readonly ended: (view: DownloadTaskView) => Promise<void>
}

/** Failures of the network, which pass by themselves: a hotel shows a certificate of its own until the guest signs in. */
const PASSING = ['offline', 'network', 'refused']
const RETRY_MS = 60_000

const DONE_STAYS_MS = 6_000

/** The downloads that the user sees, each under a key of its own. */
export class DownloadTasks {
  readonly #options: Options
  readonly #tasks = new Map<string, DownloadTask>()
  #isHeld = false

  constructor(options: Options) {
    this.#options = options
  }

  views(): readonly DownloadTaskView[] {
    return [...this.#tasks.values()].map(({ view }) => view)
  }

  isRunning(key: string): boolean {
    return this.#tasks.get(key)?.stop !== undefined
  }

  /** Lists it and starts it. */
  add(task: NewTask, work: Work): void {
    if (this.isRunning(task.key)) throw new InvalidInput(`${task.label} is already downloading.`)
    const listed: DownloadTask = {
      view: { ...task, stage: task.kind, phase: 'downloading', bytes: 0, speed: 0, error: null },
      work,
      stop: undefined,
      ended: Promise.resolve(),
    }
    this.#tasks.set(task.key, listed)
    this.#start(listed)
  }

  retry(key: string): void {
    const task = this.#tasks.get(key)
    if (!task) throw new InvalidInput('That download is no longer listed. Choose Download again.')
    const { error } = task.view
    if (error && !error.retryable) throw new InvalidInput(error.message)
    this.#start(task)
  }

  cancel(key: string): void {
    const task = this.#tasks.get(key)
    if (!task) throw new InvalidInput('That download is not running.')
    task.stop?.abort()
  }

  remove(key: string): void {
    if (this.isRunning(key)) throw new InvalidInput('Cancel the download first.')
    this.#tasks.delete(key)
    this.#options.changed()
  }

  /** What has arrived stays for the next run. */
  stopAll(): void {
    for (const { stop } of this.#tasks.values()) stop?.abort()
  }

  /** Holds the downloads of models for a while; done when none runs. What it gives lets them go on. */
  async hold(): Promise<() => void> {
    this.#isHeld = true
    const held = [...this.#tasks.values()].filter(({ stop, view }) => stop && view.kind === 'model')
    for (const { stop } of held) stop?.abort()
    await Promise.all(held.map(({ ended }) => ended))
    return () => {
      this.#isHeld = false
      for (const task of held) if (this.#tasks.get(task.view.key) === task) this.#start(task)
    }
  }

  #start(task: DownloadTask): void {
    if (!task.stop) task.ended = this.#run(task)
  }

  async #run(task: DownloadTask): Promise<void> {
    const { log, changed, ended } = this.#options
    const stop = new AbortController()
    const update = (fields: Partial<DownloadTaskView>) => {
      task.view = { ...task.view, ...fields }
      changed()
    }
    task.stop = stop
    update({ phase: 'downloading', error: null, speed: 0 })
    try {
      await task.work({ signal: stop.signal, view: () => task.view, update })
      update({ phase: 'done', speed: 0, bytes: task.view.total })
      this.#removeLater(task)
    } catch (error) {
      const isCancelled = error instanceof DownloadError && error.code === 'cancelled'
      if (stop.signal.aborted || isCancelled) update({ phase: 'paused', speed: 0, error: null })
      else {
        const failure = describeFailure(error)
        log.warn(`models: ${task.view.label}: ${failure.code}: ${failure.message}`)
        update({ phase: 'error', speed: 0, error: failure })
        if (PASSING.includes(failure.code)) this.#retryLater(task)
      }
    }
    task.stop = undefined
    await ended(task.view)
    changed()
  }

  #retryLater(task: DownloadTask): void {
    setTimeout(() => {
      if (this.#tasks.get(task.view.key) !== task || task.view.phase !== 'error') return
      if (this.#isHeld) this.#retryLater(task)
      else this.#start(task)
    }, RETRY_MS).unref()
  }

  #removeLater(task: DownloadTask): void {
    const { key } = task.view
    setTimeout(() => {
      if (this.#tasks.get(key) !== task || task.view.phase !== 'done') return
      this.#tasks.delete(key)
      this.#options.changed()
    }, DONE_STAYS_MS).unref()
  }
}
