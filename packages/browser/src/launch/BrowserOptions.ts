import { resolve } from 'node:path'
import { isAbsolutePath, isPathWithin } from '@velmora/core'
import type { TaskStages } from '../page/TaskPages.ts'
import type { SealedText } from '../window/SiteLogins.ts'
import { everydayProfileRoots } from './everydayProfileRoots.ts'
import { resolveServerScript } from './resolveServerScript.ts'

export type BrowserChannel = 'msedge' | 'chrome' | 'chromium'

/** How the agent's own browser is run. */
export interface BrowserOptions {
  /** The program that runs the automation server's script: Node.js, or one that `env` makes act like it. */
  readonly runtimePath: string
  readonly env?: Readonly<Record<string, string>>
  /** The automation server's script; looked up unless given. */
  readonly cliPath?: string
  readonly profileDir: string
  /** All that pages can be given or can leave on the disk. */
  readonly outputDir: string
  readonly headless?: boolean
  readonly channel?: BrowserChannel | undefined
  /** The browser's program; looked for where its maker installs that channel unless given. */
  readonly executablePath?: string | undefined
  /** False where the system lets no browser have one. */
  readonly sandbox?: boolean
  readonly navigationTimeoutMs?: number
  readonly actionTimeoutMs?: number
  /** After how long without a step the browser closes; 0 for never. */
  readonly idleTimeoutMs?: number
  /** Keeps what the user gave to the browser's own question for a name and password; else it ends with Velmora. */
  readonly siteLogins?: SealedText
  /** The pages of ended tasks close. Unless told otherwise, none has ended. */
  readonly taskStages?: TaskStages
}

/** Checked and complete. */
export interface BrowserSettings {
  readonly runtimePath: string
  readonly env: Readonly<Record<string, string>>
  readonly cliPath: string
  readonly profileDir: string
  readonly outputDir: string
  readonly headless: boolean
  /** How it names itself to sites, if not by its own name. */
  readonly userAgent?: string | undefined
  readonly channel: BrowserChannel
  readonly executablePath: string | null
  readonly sandbox: boolean
  readonly navigationTimeoutMs: number
  readonly actionTimeoutMs: number
  readonly idleTimeoutMs: number | null
  readonly siteLogins: SealedText | undefined
  readonly taskStages: TaskStages
}

const DEFAULT_NAVIGATION_TIMEOUT_MS = 30_000
const DEFAULT_ACTION_TIMEOUT_MS = 10_000
const MINUTE_MS = 60_000
const DAY_MS = 86_400_000

/** Fails with the first thing that is wrong. */
export function resolveBrowserOptions(options: BrowserOptions): BrowserSettings {
  const { runtimePath, idleTimeoutMs } = options
  if (!isAbsolutePath(runtimePath)) {
    throw new Error('The browser needs the absolute path of the program that runs its automation server.')
  }
  if (!isAbsolutePath(options.profileDir)) {
    throw new Error('The browser profile folder must be an absolute path.')
  }
  if (!isAbsolutePath(options.outputDir)) {
    throw new Error('The browser output folder must be an absolute path.')
  }
  const profileDir = resolve(options.profileDir)
  const outputDir = resolve(options.outputDir)
  if (isPathWithin(profileDir, outputDir) || isPathWithin(outputDir, profileDir)) {
    throw new Error('The browser profile folder and output folder must be separate folders.')
  }
  if (everydayProfileRoots().some(root => isPathWithin(profileDir, root))) {
    throw new Error(
      "The operator browser must use its own profile folder, not your everyday browser's profile.",
    )
  }
  if (idleTimeoutMs && !isWholeBetween(idleTimeoutMs, MINUTE_MS, DAY_MS)) {
    throw new Error(
      "The browser's idle timeout must be 0 (never close) or between one minute and one day, in milliseconds.",
    )
  }
  return {
    runtimePath,
    env: options.env ?? {},
    profileDir,
    outputDir,
    headless: options.headless ?? true,
    get channel() {
      return options.channel ?? defaultBrowserChannel()
    },
    get executablePath() {
      return options.executablePath ?? null
    },
    sandbox: options.sandbox ?? true,
    cliPath: options.cliPath ?? resolveServerScript(),
    navigationTimeoutMs: checkTimeout(
      'navigation',
      options.navigationTimeoutMs ?? DEFAULT_NAVIGATION_TIMEOUT_MS,
    ),
    actionTimeoutMs: checkTimeout('action', options.actionTimeoutMs ?? DEFAULT_ACTION_TIMEOUT_MS),
    idleTimeoutMs: idleTimeoutMs ?? null,
    siteLogins: options.siteLogins,
    taskStages: options.taskStages ?? { isOpenTask: () => true, isScheduledTask: () => false },
  }
}

export function defaultBrowserChannel(platform = process.platform): BrowserChannel {
  return platform === 'win32' ? 'msedge' : 'chrome'
}

function checkTimeout(name: string, ms: number): number {
  if (isWholeBetween(ms, 1_000, 600_000)) return ms
  throw new Error(
    `The browser's ${name} timeout must be a whole number of milliseconds between 1000 and 600000.`,
  )
}

function isWholeBetween(value: number, least: number, most: number): boolean {
  return Number.isInteger(value) && value >= least && value <= most
}
