import { messageOf } from '@velmora/ground'
import { countersOf } from '../performance/countersOf.ts'
import { describeFile } from '../store/describeFile.ts'
import type { InstalledModel } from '../store/InstalledModel.ts'
import type { AiContext } from './AiContext.ts'
import { Backoff } from './Backoff.ts'
import { freeMemory } from './freeMemory.ts'
import type { MainModel } from './MainModel.ts'
import { needFile } from './needFile.ts'

interface Collaborators {
  readonly context: AiContext
  readonly main: MainModel
  readonly lookSeconds: number
}

const MINUTE_MS = 60_000

/** The model that the user chose, which is wanted until they stop it: whatever ended it, it comes back. */
export class ChosenModel {
  readonly #with: Collaborators
  readonly #starts = new Backoff({ firstMs: MINUTE_MS, longestMs: 15 * MINUTE_MS })
  readonly #extensions = new Backoff({ firstMs: MINUTE_MS, longestMs: 60 * MINUTE_MS })
  /** A graphics card tells how much of its memory is free only to a program that takes some of it. */
  readonly #memoryLooks = new Backoff({ firstMs: MINUTE_MS / 2, longestMs: MINUTE_MS / 2 })
  #problem: string | undefined
  #timer: NodeJS.Timeout | undefined
  #isExtending = false

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Why it isn't there although it is wanted, with what to do about it. */
  get problem(): string | undefined {
    const { context, main } = this.#with
    return context.wish === 'always' && !main.loaded ? this.#problem : undefined
  }

  /** Whether it is to run as soon as everything for it is there. */
  get isDue(): boolean {
    const { settings, wish } = this.#with.context
    return wish === 'always' || (wish === 'for_tasks' && settings.autoload)
  }

  /** Looks after it from now on. Done when it runs, if it is to, or can't now. */
  async begin(): Promise<void> {
    const { context, lookSeconds } = this.#with
    if (context.unknownChosen) await this.#learn(context.unknownChosen)
    if (this.isDue) {
      context.wish = 'always'
      await this.#start()
    }
    if (!context.closed) this.#timer = setInterval(() => this.#look(), lookSeconds * 1000).unref()
  }

  end(): void {
    clearInterval(this.#timer)
  }

  /** A task needs it. */
  need(): void {
    const { context } = this.#with
    if (context.wish === 'off') return
    context.wish = 'always'
    if (this.#starts.isOver({ asked: true })) void this.#start()
  }

  /** What kept it from running may be gone. */
  retry(): void {
    if (this.#with.context.wish === 'always') void this.#start()
  }

  /** It did not start, or gave up in the middle of its work, which it might do with a shorter conversation. */
  failed(problem: string, shorter?: number): void {
    this.#problem = problem
    if (shorter) void this.#start(shorter)
    else this.#starts.extend()
  }

  #look(): void {
    const { context, main } = this.#with
    if (main.loaded) void this.#extend()
    else if (context.wish === 'always' && this.#starts.isOver()) void this.#start()
  }

  /** Never fails. */
  async #start(maxContext?: number): Promise<void> {
    const { context, main } = this.#with
    const { settings, store, runtimes, log, closed, moving } = context
    const { selected } = settings
    if (closed || moving || main.loading || main.loaded || !selected || !runtimes?.list().length) return
    const { modelId, variantId } = selected
    if (!store?.get(modelId, variantId)) return
    if (context.unknownChosen && !(await this.#learn(context.unknownChosen))) return
    log.info(`models: loading ${modelId}:${variantId}, which is wanted`)
    try {
      await main.load(modelId, variantId, { remember: false, maxContext })
    } catch (error) {
      log.warn(`models: could not start ${modelId}: ${messageOf(error)}`)
    }
  }

  /** What it takes to run a model that the catalogue lacks stands in its file. Gives whether that could be read. */
  async #learn(model: InstalledModel): Promise<boolean> {
    const { store, settings, log, changed } = this.#with.context
    const path = store?.pathOf(model) ?? ''
    try {
      await needFile(path, model.modelId)
      settings.chosen = await describeFile(path, model)
      changed()
      return true
    } catch (error) {
      log.warn(`models: could not read what ${model.modelId} needs: ${messageOf(error)}`)
      this.failed(messageOf(error))
      return false
    }
  }

  /** A conversation that had to be shortened gets its length back as soon as there is memory for it. */
  async #extend(): Promise<void> {
    const { context, main } = this.#with
    const { missingBytes, server, runtime, loaded } = main
    const endpoint = server?.endpoint()
    if (!missingBytes || !endpoint || !runtime || !loaded) return
    if (this.#isExtending || !this.#extensions.isOver() || !this.#memoryLooks.isOver()) return
    this.#isExtending = true
    try {
      const isIdle = (await countersOf(endpoint))?.requests === 0
      if (!isIdle) return
      this.#memoryLooks.extend()
      if ((await freeMemory(runtime, loaded.gpuLayers)) < missingBytes) return
      this.#extensions.extend()
      context.log.info(`models: there is memory again for all of ${loaded.modelId}’s context`)
      await main.load(loaded.modelId, loaded.variantId, { remember: false })
    } catch (error) {
      context.log.warn(`models: could not give ${loaded.modelId} its context back: ${messageOf(error)}`)
    } finally {
      this.#isExtending = false
    }
  }
}
