import type { BrowserChannel, BrowserOptions } from '@velmora/browser'
import { findBrowser } from '@velmora/platform'
import type { AppPaths } from '../start/paths.ts'

const IDLE_MS = 600_000

/** How the agent's own browser runs: the program that also draws the windows, with a profile of its own. */
export function browserOptions(paths: Pick<AppPaths, 'browserProfile' | 'browserOutput'>): BrowserOptions {
  return {
    runtimePath: process.execPath,
    profileDir: paths.browserProfile,
    outputDir: paths.browserOutput,
    headless: true,
    // Chromium refuses to start for root with one.
    sandbox: process.getuid?.() !== 0,
    idleTimeoutMs: IDLE_MS,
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
