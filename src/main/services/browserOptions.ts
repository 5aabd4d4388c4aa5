import type { BrowserChannel, BrowserOptions } from '@velmora/browser'
import { findBrowser } from '@velmora/platform'
import type { SecretStore } from '../account/secrets.ts'
import type { AppPaths } from '../start/paths.ts'

const IDLE_MS = 600_000
const SITE_LOGINS = 'browser.siteLogins'

/** How the agent's own browser runs: the program that also draws the windows, with a profile of its own. */
export function browserOptions(
  paths: Pick<AppPaths, 'browserProfile' | 'browserOutput'>,
  secrets: Pick<SecretStore, 'get' | 'set' | 'delete'>,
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
    ...installedBrowser(),
  }
}

/** Nothing when there is none: the first step in the browser then says what to install. */
function installedBrowser(): Pick<BrowserOptions, 'channel' | 'executablePath'> {
  try {
    const executablePath = findBrowser(process.env)
    return { executablePath, channel: channelOf(executablePath) }
  } catch {
    return {}
  }
}

function channelOf(program: string): BrowserChannel {
  if (/edge/i.test(program)) return 'msedge'
  return /chromium/i.test(program) ? 'chromium' : 'chrome'
}
