import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, type Logger, limitTime, messageOf } from '@velmora/ground'
import type { Channel, TrustedKey } from '../signedManifest.ts'
import type { UiStatus } from '../types.ts'
import { verifyUiBundleManifest } from './bundleManifest.ts'
import { downloadBundle, type FetchFile } from './downloadBundle.ts'
import { InterfaceStore } from './InterfaceStore.ts'

/** The window that shows the interface. */
export interface InterfaceHost {
  changed(status: UiStatus): void
  reloadWindow(): void
  windowVisible(): boolean
  /** Whether something was typed in the page that a reload would lose. */
  hasUnsaved(): Promise<boolean>
}

export interface LiveUiOptions {
  /** The interface that came with this version. */
  readonly bundledDir: string
  readonly storeDir: string
  readonly channelBase: string
  readonly allowedHosts: readonly string[]
  readonly keys: readonly TrustedKey[]
  readonly channel: () => Channel
  readonly fetch: FetchFile
  readonly log: Logger
  /** Looks for newer builds without being asked. */
  readonly automatic: boolean
  /** A development server serves the interface. */
  readonly devOrigin: string | null
  /** The version of this application's bridge. */
  readonly bridge: number
  readonly watchdogMs?: number
  readonly checkEveryMs?: number
}

export type InterfaceCheck =
  | { readonly kind: 'none'; readonly reason: string }
  | { readonly kind: 'error'; readonly message: string }
  | { readonly kind: 'installed'; readonly build: number; readonly applied: boolean }

interface Source {
  readonly source: 'bundled' | 'downloaded'
  readonly build: number
  readonly bridge: number
  readonly dir: string
}

const CHECK_MS = 120_000
const KEPT = 2

/**
 * The interface renews itself: newer signed builds are fetched and take the place of the one that came with this
 * version. One that doesn't start is never used again.
 */
export class LiveUi {
  readonly #with: LiveUiOptions
  readonly #store: InterfaceStore
  readonly #shipped: Source
  readonly #stopped = new AbortController()
  #active: Source
  #pending: number | null = null
  #bad = new Set<number>()
  #host: InterfaceHost | undefined
  #watchdog: NodeJS.Timeout | undefined
  #timer: NodeJS.Timeout | undefined
  #checking: Promise<InterfaceCheck> | undefined

  constructor(options: LiveUiOptions) {
    this.#with = options
    this.#store = new InterfaceStore(options.storeDir, options.log)
    this.#shipped = shippedSource(options)
    this.#active = this.#shipped
  }

  /** Chooses what to serve. Must come before the window loads. */
  init(): void {
    const { devOrigin, log, bridge, channel } = this.#with
    this.#bad = new Set(this.#store.readBad())
    if (devOrigin) return
    for (const build of this.#store.builds()) {
      if (build <= this.#shipped.build) break
      if (this.#bad.has(build)) continue
      const stored = this.#store.read(build)
      if (!stored) {
        log.warn(`live UI: build ${build} on disk is incomplete or changed; removing it`)
        this.#store.remove(build)
      } else if (stored.channel === channel() && stored.bridge <= bridge) {
        this.#active = this.#downloaded(stored)
        break
      }
    }
    const { source, build, bridge: needed } = this.#active
    log.info(
      `live UI: serving the ${source} interface, build ${build} (bridge ${needed}; app bridge ${bridge})`,
    )
  }

  attach(host: InterfaceHost): void {
    this.#host = host
  }

  start(): void {
    const { automatic, devOrigin, checkEveryMs = 900_000 } = this.#with
    if (!automatic || devOrigin || this.#timer) return
    this.#timer = setInterval(() => void this.check(), checkEveryMs).unref()
    void this.check()
  }

  stop(): void {
    clearInterval(this.#timer)
    clearTimeout(this.#watchdog)
    this.#stopped.abort()
  }

  /** The folder to serve now. */
  root(): string {
    return this.#active.dir
  }

  status(): UiStatus {
    const { devOrigin, bridge } = this.#with
    if (devOrigin) return { build: 0, bridge, source: 'dev', pending: null }
    const { source, build, bridge: needed } = this.#active
    return { build, bridge: needed, source, pending: this.#pending }
  }

  /** Joins a check under way. It never fails, and a failed one changes nothing. */
  check(): Promise<InterfaceCheck> {
    this.#checking ??= this.#check()
      .catch((error): InterfaceCheck => ({ kind: 'error', message: messageOf(error) }))
      .finally(() => {
        this.#checking = undefined
      })
    return this.#checking
  }

  /** Serves the waiting build from now on; the caller then reloads the window. */
  activatePending(): boolean {
    const { log } = this.#with
    const build = this.#pending
    if (build === null) return false
    this.#pending = null
    const stored = this.#bad.has(build) ? undefined : this.#store.read(build)
    if (stored) {
      this.#active = this.#downloaded(stored)
      log.info(`live UI: switched to build ${build}`)
    } else {
      log.warn(`live UI: pending build ${build} is no longer usable`)
      this.#store.remove(build)
    }
    this.#changed()
    if (stored) this.#prune()
    return stored !== undefined
  }

  /** The window begins to load a page, which has to say in time that it started. */
  loading(): void {
    const { watchdogMs = 15_000 } = this.#with
    clearTimeout(this.#watchdog)
    this.#watchdog = undefined
    if (this.#active.source !== 'downloaded') return
    const { build } = this.#active
    this.#watchdog = setTimeout(() => {
      if (this.#active.build !== build) return
      if (this.failed(`build ${build} did not start within ${watchdogMs / 1000} s`))
        this.#host?.reloadWindow()
    }, watchdogMs).unref()
  }

  /** The page started. */
  ready(): void {
    if (!this.#watchdog) return
    clearTimeout(this.#watchdog)
    this.#watchdog = undefined
    this.#with.log.info(`live UI: build ${this.#active.build} started`)
  }

  /** Gives up the downloaded build in use. True when there was one: the caller then reloads the window. */
  failed(reason: string): boolean {
    clearTimeout(this.#watchdog)
    this.#watchdog = undefined
    if (this.#active.source !== 'downloaded') return false
    const { build } = this.#active
    this.#with.log.error(
      `live UI: ${reason}; going back to the shipped interface (build ${this.#shipped.build}) and never using build ${build} again`,
    )
    // First, so that nothing is served from a folder that is going.
    this.#active = this.#shipped
    this.#bad.add(build)
    this.#store.writeBad(this.#bad)
    if (this.#pending !== null && this.#pending <= build) this.#pending = null
    this.#store.remove(build)
    this.#changed()
    return true
  }

  async #check(): Promise<InterfaceCheck> {
    const { devOrigin, channel: chosen, channelBase, fetch, keys, allowedHosts, bridge, log } = this.#with
    if (devOrigin) return none('A development server is in use.')
    const channel = chosen()
    const time = limitTime(this.#stopped.signal, CHECK_MS, new Error('The download host took too long.'))
    const { signal } = time
    try {
      const response = await fetch(`${channelBase}/${channel}.json`, signal)
      if (response.status === 404) return none(`No interface is published on the ${channel} channel.`)
      if (!response.ok) return { kind: 'error', message: `The download host answered ${response.status}.` }
      const manifest: unknown = await response.json()
      const verdict = await verifyUiBundleManifest(manifest, { channel, keys, allowedHosts })
      if (!verdict.ok) {
        log.warn(`live UI: refused the ${channel} manifest: ${verdict.reason}`)
        return { kind: 'error', message: verdict.reason }
      }
      const { build, bridge: needed } = verdict.body
      if (needed > bridge) return none(`Build ${build} needs a newer Velmora (bridge ${needed}).`)
      if (this.#bad.has(build)) return none(`Build ${build} failed here before.`)
      const newest = Math.max(this.#active.build, this.#pending ?? 0)
      if (build <= newest) return none(`Build ${newest} is the newest.`)
      if (!this.#store.read(build))
        await this.#store.add(build, manifest, folder =>
          downloadBundle(verdict.body, folder, { fetch, signal }),
        )
      return await this.#offer(build)
    } finally {
      time.release()
    }
  }

  /** Nobody sees a reload of a hidden window, and it may lose nothing either. */
  async #offer(build: number): Promise<InterfaceCheck> {
    const host = this.#host
    this.#pending = build
    this.#with.log.info(`live UI: build ${build} is verified and ready`)
    this.#prune()
    const unseen = host && !host.windowVisible() && !(await host.hasUnsaved()) && !host.windowVisible()
    if (unseen && this.activatePending()) {
      host.reloadWindow()
      return { kind: 'installed', build, applied: true }
    }
    this.#changed()
    return { kind: 'installed', build, applied: false }
  }

  #downloaded({ build, bridge }: { readonly build: number; readonly bridge: number }): Source {
    return { source: 'downloaded', build, bridge, dir: this.#store.filesOf(build) }
  }

  #prune(): void {
    const good = this.#store.builds().filter(build => !this.#bad.has(build))
    const kept = new Set([...good.slice(0, KEPT), this.#pending, this.#active.build])
    for (const build of this.#store.builds()) if (!kept.has(build)) this.#store.remove(build)
  }

  #changed(): void {
    this.#host?.changed(this.status())
  }
}

function none(reason: string): InterfaceCheck {
  return { kind: 'none', reason }
}

/** The build says itself which one it is. */
function shippedSource({ bundledDir: dir, bridge: own }: LiveUiOptions): Source {
  let record: unknown
  try {
    record = JSON.parse(readFileSync(join(dir, 'ui-build.json'), 'utf8'))
  } catch {
    // One that can't say so counts as the oldest.
  }
  const { build, bridge } = isRecord(record) ? record : {}
  return {
    source: 'bundled',
    build: typeof build === 'number' && Number.isSafeInteger(build) && build >= 0 ? build : 0,
    bridge: typeof bridge === 'number' && Number.isSafeInteger(bridge) && bridge >= 1 ? bridge : own,
    dir,
  }
}
