import { createHash } from 'node:crypto'
import { rm, stat, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { hashFileInto } from '@velmora/download'
import { ifPresent, isRecord, limitTime, messageOf, networkTrouble } from '@velmora/ground'
import type { Channel, TrustedKey } from '../signedManifest.ts'
import { decideUpdate } from './decideUpdate.ts'
import { MAC_INSTALL_SCRIPT } from './macInstallScript.ts'
import {
  forgetPendingInstall,
  type InstallOutcome,
  notePendingInstall,
  takeInstallOutcome,
} from './pendingInstall.ts'
import { channelFileName, installerName, type ReleasePlatform } from './platforms.ts'
import { type Artifact, type Build, type Release, verifyReleaseManifest } from './releaseManifest.ts'

export type UpdaterState =
  | { readonly phase: 'idle' | 'checking' }
  | { readonly phase: 'up_to_date'; readonly checkedAt: number; readonly message: string }
  | {
      readonly phase: 'available'
      readonly build: Build
      readonly artifact: Artifact
      /** Why it can't simply replace this version. */
      readonly reinstall: string | null
      readonly checkedAt: number
    }
  | {
      readonly phase: 'downloading'
      readonly build: Build
      readonly received: number
      readonly total: number
    }
  | { readonly phase: 'ready'; readonly build: Build; readonly installer: string }
  | { readonly phase: 'installing'; readonly build: Build }
  | { readonly phase: 'error'; readonly message: string; readonly retryable: boolean }

/** The newest version, or the one before this. */
export type UpdateTarget = 'offered' | 'rollback'

interface InstallerRequest {
  readonly url: string
  readonly dest: string
  readonly sha256: string
  readonly size: number
  readonly signal: AbortSignal
  readonly onProgress: (received: number, total: number) => void
}

export interface UpdaterOptions {
  readonly currentVersion: string
  readonly platform: ReleasePlatform
  /** The folder of the running application, on macOS. */
  readonly appBundle: string | undefined
  /** Installers wait here. */
  readonly dir: string
  readonly channel: () => Channel
  readonly channelBase: string
  readonly keys: readonly TrustedKey[]
  readonly allowedHosts: readonly string[]
  /** Where people get Velmora. */
  readonly site: string
  readonly fetchJson: (address: string, signal: AbortSignal) => Promise<unknown>
  /** Done when the checked file is in place. Failures carry a `code`. */
  readonly download: (request: InstallerRequest) => Promise<unknown>
  /** Done when the program runs, which then outlives this one. */
  readonly spawn: (program: string, args: readonly string[]) => Promise<void>
  readonly quit: () => void
  readonly onState: (state: UpdaterState) => void
}

const CHECK_MS = 15_000
export const UNREACHABLE = 'Could not reach the update server. Check your connection and try again.'
const CHANGED = 'The downloaded update changed on disk and was deleted. Download it again.'

/**
 * Finds signed releases, fetches their installers and starts one when the user says so. What goes wrong becomes a
 * state with a sentence, and leaves the installed version as it is.
 */
export class Updater {
  readonly #with: UpdaterOptions
  #state: UpdaterState = { phase: 'idle' }
  #release: Release | undefined
  #downloading: { readonly done: Promise<UpdaterState>; readonly cancel: () => void } | undefined
  #installing: Promise<UpdaterState> | undefined
  /** Counts downloads and installations. What a check found before one of them began is no news after it. */
  #steps = 0

  constructor(options: UpdaterOptions) {
    this.#with = options
  }

  get current(): UpdaterState {
    return this.#state
  }

  get rollbackBuild(): Build | undefined {
    return this.#release?.rollback ?? undefined
  }

  async check(): Promise<UpdaterState> {
    if (this.#isWorking()) return this.#state
    const step = this.#steps
    const before = this.#state
    this.#set({ phase: 'checking' })
    const found = await this.#ask()
    if (step !== this.#steps) return this.#state
    const isUnreachable = found.phase === 'error' && found.retryable
    return this.#set(isUnreachable && before.phase === 'ready' ? before : found)
  }

  /** Joins a download under way. */
  download(target: UpdateTarget): Promise<UpdaterState> {
    if (this.#downloading) return this.#downloading.done
    if (this.#isWorking()) return Promise.resolve(this.#state)
    this.#steps++
    const controller = new AbortController()
    const done = this.#download(target, controller.signal).finally(() => {
      this.#downloading = undefined
    })
    this.#downloading = { done, cancel: () => controller.abort() }
    return done
  }

  cancelDownload(): void {
    this.#downloading?.cancel()
  }

  /** Quits the application once the installer runs. */
  install(): Promise<UpdaterState> {
    this.#installing ??= this.#install().finally(() => {
      this.#installing = undefined
    })
    return this.#installing
  }

  /** How the last installation went; to be asked once, at the start. */
  async startup(): Promise<InstallOutcome> {
    const { dir, currentVersion } = this.#with
    const outcome = await takeInstallOutcome(dir, currentVersion)
    if (outcome.kind === 'not_installed') {
      const { from, to } = outcome
      const message = `The update to ${to} did not install. Velmora ${from} is unchanged. Check for updates to try again.`
      this.#state = { phase: 'error', message, retryable: true }
    }
    return outcome
  }

  #isWorking(): boolean {
    return Boolean(this.#downloading || this.#installing) || this.#state.phase === 'installing'
  }

  #set(state: UpdaterState): UpdaterState {
    this.#state = state
    this.#with.onState(state)
    return state
  }

  async #ask(): Promise<UpdaterState> {
    const {
      channel: chosen,
      channelBase,
      platform,
      fetchJson,
      keys,
      allowedHosts,
      currentVersion,
    } = this.#with
    const channel = chosen()
    const time = limitTime(undefined, CHECK_MS)
    let data: unknown
    try {
      data = await fetchJson(`${channelBase}/${channelFileName(channel, platform)}`, time.signal)
    } catch (error) {
      return failure(networkTrouble(error) ?? UNREACHABLE, true)
    } finally {
      time.release()
    }
    const manifest = await verifyReleaseManifest(data, { channel, keys, allowedHosts })
    if (!manifest.ok) return failure(`The update was refused: ${manifest.reason}`, false)
    this.#release = manifest.body
    const decision = decideUpdate(manifest.body, currentVersion, platform)
    if (decision.kind === 'none')
      return { phase: 'up_to_date', checkedAt: Date.now(), message: decision.reason }
    return this.#offer(decision.build, decision.artifact)
  }

  #offer(build: Build, artifact: Artifact): UpdaterState {
    const { currentVersion, platform } = this.#with
    const decision =
      build === this.#release ? decideUpdate(this.#release, currentVersion, platform) : undefined
    const reinstall = decision?.kind === 'reinstall' ? decision.reason : null
    return { phase: 'available', build, artifact, reinstall, checkedAt: Date.now() }
  }

  async #download(target: UpdateTarget, signal: AbortSignal): Promise<UpdaterState> {
    const { platform, dir, download } = this.#with
    const offered = this.#state.phase === 'available' ? this.#state.build : undefined
    const build = target === 'rollback' ? this.rollbackBuild : offered
    const artifact = build?.platforms[platform]
    if (!build || !artifact) {
      return this.#set(
        failure(
          target === 'rollback'
            ? 'No earlier version is available to go back to.'
            : 'There is no update to download. Check again first.',
          false,
        ),
      )
    }
    const { url, sha256, size } = artifact
    const dest = join(dir, build.version, installerName(build.version, platform))
    try {
      if (!(await isIntact(dest, artifact))) {
        this.#set({ phase: 'downloading', build, received: 0, total: size })
        const onProgress = (received: number, total: number) => {
          if (!signal.aborted) this.#set({ phase: 'downloading', build, received, total })
        }
        await download({ url, dest, sha256, size, signal, onProgress })
        if (!(await isIntact(dest, artifact))) {
          await rm(dest, { force: true })
          throw Object.assign(new Error(CHANGED), { code: 'integrity' })
        }
      }
      return this.#set({ phase: 'ready', build, installer: dest })
    } catch (error) {
      const code = isRecord(error) ? error.code : undefined
      const cancelled = signal.aborted || code === 'cancelled'
      return this.#set(cancelled ? this.#offer(build, artifact) : failure(downloadProblem(code), true))
    }
  }

  async #install(): Promise<UpdaterState> {
    if (this.#state.phase === 'installing') return this.#state
    if (this.#state.phase !== 'ready') return this.#set(failure('Download the update first.', false))
    const { build, installer } = this.#state
    const { currentVersion, platform, dir, appBundle, site, quit } = this.#with
    this.#steps++
    const artifact = build.platforms[platform]
    if (!artifact || !(await isIntact(installer, artifact))) {
      await rm(installer, { force: true })
      return this.#set(failure(CHANGED, true))
    }
    if (platform !== 'win32-x64' && !appBundle?.endsWith('.app')) {
      const advice = `Download the new version from ${site}.`
      return this.#set(failure(`Velmora could not find its own app folder to update. ${advice}`, false))
    }
    try {
      await notePendingInstall(dir, {
        from: currentVersion,
        to: build.version,
        installer,
        startedAt: Date.now(),
      })
      this.#set({ phase: 'installing', build })
      await this.#startInstaller(installer, appBundle)
    } catch (error) {
      await forgetPendingInstall(dir).catch(() => {})
      const message = `The installer could not start (${messageOf(error)}). Velmora ${currentVersion} is unchanged. Try again.`
      return this.#set(failure(message, true))
    }
    quit()
    return this.#state
  }

  async #startInstaller(installer: string, appBundle = ''): Promise<void> {
    const { platform, spawn } = this.#with
    if (platform === 'win32-x64') return spawn(installer, ['/S', '--force-run'])
    const script = join(dirname(installer), 'install.sh')
    await writeFile(script, MAC_INSTALL_SCRIPT, { mode: 0o755 })
    await spawn('/bin/sh', [script, String(process.pid), installer, appBundle])
  }
}

function failure(message: string, retryable: boolean): UpdaterState {
  return { phase: 'error', message, retryable }
}

function downloadProblem(code: unknown): string {
  if (code === 'integrity')
    return 'The downloaded update did not match its signed checksum and was deleted. Nothing was installed.'
  if (code === 'insufficient_disk') return 'There is not enough free disk space for the update.'
  return 'The download stopped. Try again; it continues where it left off.'
}

async function isIntact(path: string, { size, sha256 }: Artifact): Promise<boolean> {
  if ((await ifPresent(stat(path)))?.size !== size) return false
  const hash = createHash('sha256')
  await hashFileInto(path, hash)
  return hash.digest('hex') === sha256
}
