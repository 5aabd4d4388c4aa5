import type { BrowserChannel, BrowserOptions } from '@velmora/browser'
import { OPEN_TASK_STATES, type SqliteStore } from '@velmora/core'
import { findBrowser } from '@velmora/platform'
import type { SecretStore } from '../account/secrets.ts'
import type { AppPaths } from '../start/paths.ts'

const IDLE_MS = 600_000
const SITE_LOGINS = 'browser.siteLogins'

/** How the agent's own browser runs: the program that also draws the windows, with a profile of its own. */
export function browserOptions(
  paths: Pick<AppPaths, 'browserProfile' | 'browserOutput'>,
  secrets: Pick<SecretStore, 'get' | 'set' | 'delete'>,
  store: Pick<SqliteStore, 'getTask'>,
): BrowserOptions {
  return {
    runtimePath: process.execPath,
    profileDir: paths.browserProfile,
    outputDir: paths.browserOutput,
    headless: true,
    // Chromium refuses to start for root with one.
    sandbox: process.getuid?.() !== 0,
    idleTimeoutMs: IDLE_MS,
    siteLogins: {
      get: () => secrets.get(SITE_LOGINS),
      set: text => secrets.set(SITE_LOGINS, text),
      delete: () => secrets.delete(SITE_LOGINS),
    },
    taskStages: {
      isOpenTask: id => OPEN_TASK_STATES.some(state => state === store.getTask(id)?.state),
      isScheduledTask: id => store.getTask(id)?.origin.kind === 'schedule',
    },
    // Asked when it starts: the windows may have had to take another one.
    get executablePath() {
      return installedBrowser()
    },
    get channel() {
      return channelOf(installedBrowser())
    },
  }
}

/** Nothing when there is none: the first step in the browser then says what to install. */
function installedBrowser(): string | undefined {
  try {
    return findBrowser(process.env)
  } catch {
    return undefined
  }
}

function channelOf(program: string | undefined): BrowserChannel | undefined {
  if (program === undefined) return undefined
  if (/edge/i.test(program)) return 'msedge'
  return /chromium/i.test(program) ? 'chromium' : 'chrome'
}
