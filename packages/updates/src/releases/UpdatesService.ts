import type { SqliteStore } from '@velmora/core'
import { Downloader } from '@velmora/download'
import { type Logger, messageOf, UserError } from '@velmora/ground'
import type { Channel, TrustedKey } from '../signedManifest.ts'
import type { UpdateStatus } from '../types.ts'
import type { InstallOutcome } from './pendingInstall.ts'
import type { ReleasePlatform } from './platforms.ts'
import { startDetached } from './startDetached.ts'
import { UNREACHABLE, Updater, type UpdaterState, type UpdateTarget } from './Updater.ts'
import { isoTime, updateStateView } from './updateStateView.ts'
import { compareVersions } from './versions.ts'

export interface UpdatesOptions {
  readonly dir: string
  readonly settings: Pick<SqliteStore, 'getSetting' | 'setSetting'>
  readonly log: Logger
  readonly version: string
  /** An installed build, no checkout. */
  readonly packaged: boolean
  readonly automatic: boolean
  /** None where no releases are built for this kind of computer. */
  readonly platform: ReleasePlatform | undefined
  readonly appBundle: string | undefined
  /** The download host. */
  readonly origin: string
  readonly keys: readonly TrustedKey[]
  readonly site: string
  readonly fetch: (url: string, init: RequestInit) => Promise<Response>
  readonly quit: () => void
  readonly changed: (status: UpdateStatus) => void
}

const CHANNEL = 'updates.channel'
const CHECK_EVERY_MS = 6 * 3_600_000

/** Keeps Velmora up to date: looks for releases, fetches them in the background, and installs when asked. */
export class UpdatesService {
  readonly #with: UpdatesOptions
  readonly #updater: Updater
  #notice: UpdateStatus['notice'] = null
  #timer: NodeJS.Timeout | undefined
  #lastCheckedAt: number | null = null
  /** The last question for a release, with what the host answered. */
  #asked: { readonly channel: Channel; readonly at: number; httpStatus?: number } | undefined

  constructor(options: UpdatesOptions) {
    this.#with = options
    const { version, platform = 'win32-x64', appBundle, dir, origin, keys, site, quit, fetch } = options
    const downloader = new Downloader({
      userAgent: 'Velmora-desktop-updater',
      fetch,
    })
    this.#updater = new Updater({
      currentVersion: version,
      platform,
      appBundle,
      dir,
      channel: () => this.channel(),
      channelBase: `${origin}/channels`,
      keys,
      allowedHosts: [new URL(origin).host],
      site,
      fetchJson: (address, signal) => this.#readChannel(address, signal),
      download: ({ onProgress, ...request }) =>
        downloader.download({ ...request, onProgress: ({ bytes, total }) => onProgress(bytes, total) }),
      spawn: startDetached,
      quit,
      onState: state => this.#onState(state),
    })
  }

  async start(): Promise<void> {
    const { log, automatic, packaged, platform } = this.#with
    try {
      this.#report(await this.#updater.startup())
    } catch (error) {
      log.warn(`updates: startup check failed: ${messageOf(error)}`)
    }
    if (!automatic) {
      const why = packaged ? 'smoke run' : 'development build'
      return log.info(`updates: automatic checks are off (${why}); Settings → Updates checks on request`)
    }
    if (!this.#isHosted) return log.info('updates: nobody signs releases yet; checks are off')
    if (!platform) {
      const computer = `${process.platform}-${process.arch}`
      return log.info(`updates: no Velmora build for ${computer}; checks are off`)
    }
    this.#timer = setInterval(() => void this.#checkByItself(), CHECK_EVERY_MS).unref()
    void this.#checkByItself()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#updater.cancelDownload()
  }

  status(): UpdateStatus {
    const { version, packaged, automatic, platform } = this.#with
    return {
      version,
      isHosted: this.#isHosted,
      channel: this.channel(),
      packaged,
      automatic: automatic && platform !== undefined && this.#isHosted,
      canInstall: packaged && platform !== undefined,
      state: this.#stateView(),
      rollback: this.#rollback(),
      notice: this.#notice,
      lastCheckedAt: this.#lastCheckedAt === null ? null : isoTime(this.#lastCheckedAt),
    }
  }

  /** Without a key that signs them, no release would be taken, so nobody offers any yet. */
  get #isHosted(): boolean {
    return this.#with.keys.length > 0
  }

  channel(): Channel {
    return this.#with.settings.getSetting(CHANNEL) === 'beta' ? 'beta' : 'stable'
  }

  async check(): Promise<UpdateStatus> {
    const { log } = this.#with
    const asked = { channel: this.channel(), at: Date.now() }
    this.#asked = asked
    const state = await this.#updater.check()
    if (state.phase === 'error') {
      const { httpStatus } = this.#asked
      const answer = httpStatus === undefined ? '' : ` (HTTP ${httpStatus})`
      log.warn(`updates: ${state.message}${answer}`)
    }
    if (state.phase === 'available')
      log.info(`updates: ${state.build.version} is available on ${asked.channel}`)
    return this.status()
  }

  /** Answers at once; `changed` tells the rest. */
  download(target: UpdateTarget): UpdateStatus {
    void this.#download(target)
    return this.status()
  }

  cancel(): UpdateStatus {
    this.#updater.cancelDownload()
    return this.status()
  }

  async install(): Promise<UpdateStatus> {
    const { packaged, log } = this.#with
    if (!packaged)
      throw new UserError('A development build does not install updates. Install the packaged app instead.')
    const { current } = this.#updater
    const version = current.phase === 'ready' ? current.build.version : '?'
    log.info(`updates: installing ${version} and restarting`)
    const state = await this.#updater.install()
    if (state.phase === 'error') log.warn(`updates: ${state.message}`)
    return this.status()
  }

  /** The next check reads the new channel. */
  setChannel(channel: Channel): UpdateStatus {
    const { settings, log } = this.#with
    settings.setSetting(CHANNEL, channel)
    log.info(`updates: channel ${channel}`)
    return this.status()
  }

  dismissNotice(): UpdateStatus {
    this.#notice = null
    return this.status()
  }

  async #checkByItself(): Promise<void> {
    const { log } = this.#with
    try {
      await this.check()
      if (this.#updater.current.phase !== 'available') return
      log.info('updates: downloading the new version in the background')
      await this.#download('offered')
    } catch (error) {
      log.warn(`updates: automatic check failed: ${messageOf(error)}`)
    }
  }

  async #download(target: UpdateTarget): Promise<void> {
    const state = await this.#updater.download(target)
    if (state.phase === 'error') this.#with.log.warn(`updates: ${state.message}`)
  }

  async #readChannel(address: string, signal: AbortSignal): Promise<unknown> {
    const headers = { accept: 'application/json', 'cache-control': 'no-cache' }
    const response = await this.#with.fetch(address, { headers, signal })
    if (this.#asked) this.#asked.httpStatus = response.status
    if (!response.ok) throw new Error(`The update server answered ${response.status}.`)
    return response.json()
  }

  #report(outcome: InstallOutcome): void {
    const { log, changed } = this.#with
    if (outcome.kind === 'none') return
    const { from, to } = outcome
    if (outcome.kind === 'updated') {
      log.info(`updates: updated from ${from} to ${to}`)
      this.#notice = outcome
    } else {
      log.info(`updates: the update from ${from} to ${to} did not install`)
      this.#notice = { kind: 'not_installed', from, to, canRetry: outcome.installer !== null }
    }
    // The page may have asked before this was known.
    changed(this.status())
  }

  #onState(state: UpdaterState): void {
    if (state.phase === 'up_to_date' || state.phase === 'available') this.#lastCheckedAt = state.checkedAt
    this.#with.changed(this.status())
  }

  /** A channel on which nothing was published yet is no trouble with the connection. */
  #stateView(): UpdateStatus['state'] {
    const { current } = this.#updater
    if (current.phase !== 'error' || current.message !== UNREACHABLE || this.#asked?.httpStatus !== 404)
      return updateStateView(current)
    const { channel, at } = this.#asked
    const message = `No release is published on the ${channel} channel yet, so ${this.#with.version} is the newest.`
    return { phase: 'up_to_date', checkedAt: isoTime(at), message }
  }

  #rollback(): UpdateStatus['rollback'] {
    const build = this.#updater.rollbackBuild
    const { platform, version: running } = this.#with
    const artifact = platform && build?.platforms[platform]
    if (!build || !artifact || compareVersions(build.version, running) >= 0) return null
    const { version, notes, publishedAt } = build
    return { version, notes, publishedAt, size: artifact.size }
  }
}
