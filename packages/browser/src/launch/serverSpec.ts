import { join } from 'node:path'
import type { McpServerSpec } from '@velmora/mcp'
import type { BrowserSettings } from './BrowserOptions.ts'
import { launchFile } from './prepareProfile.ts'

/** How the automation server is started for these settings. */
export function buildServerSpec(settings: BrowserSettings): McpServerSpec {
  const { runtimePath, env, profileDir, outputDir } = settings
  return {
    id: 'browser',
    title: 'Web browser',
    command: runtimePath,
    get args() {
      return buildServerArgs(settings)
    },
    env: {
      // Without a language, the browser saves a file as "download" when its name has an umlaut.
      LANG: 'C.UTF-8',
      ...buildServerEnv(env),
      PWTEST_SERVER_REGISTRY: browserRegistryDir(profileDir),
    },
    // What lies in its working folder, the browser may read and write.
    cwd: outputDir,
    startupTimeoutMs: 60_000,
    callTimeoutMs: 60_000,
    restart: { maxRestarts: 3, windowMs: 300_000 },
  }
}

export function buildServerArgs(settings: BrowserSettings): readonly string[] {
  const { idleTimeoutMs, executablePath } = settings
  return [
    settings.cliPath,
    '--config',
    launchFile(settings.profileDir),
    '--browser',
    settings.channel,
    ...(settings.headless ? ['--headless'] : []),
    ...(settings.userAgent === undefined ? [] : ['--user-agent', settings.userAgent]),
    '--user-data-dir',
    settings.profileDir,
    '--output-dir',
    settings.outputDir,
    settings.sandbox ? '--sandbox' : '--no-sandbox',
    '--block-service-workers',
    // Tools that a page publishes would be judged by nobody.
    '--no-webmcp',
    '--snapshot-mode',
    'none',
    '--codegen',
    'none',
    '--caps',
    'pdf',
    '--timeout-action',
    String(settings.actionTimeoutMs),
    // The gate knows better when a page is done.
    '--timeout-settle',
    '0',
    '--timeout-navigation',
    String(settings.navigationTimeoutMs),
    ...(idleTimeoutMs === null ? [] : ['--idle-timeout', String(idleTimeoutMs)]),
    ...(executablePath === null ? [] : ['--executable-path', executablePath]),
    // Other tools work on what the browser saved, from another folder.
    '--file-paths',
    'absolute',
  ]
}

/** Whatever could loosen the settings above, or make the server load other code. */
const FORBIDDEN = /^(?:PLAYWRIGHT_|PWTEST_|PWMCP_|PWDEBUG|PW_)|^(?:NODE_OPTIONS|NODE_PATH|DEBUG)$/i

export function buildServerEnv(extra: Readonly<Record<string, string>>): Readonly<Record<string, string>> {
  return Object.fromEntries(Object.entries(extra).filter(([name]) => !FORBIDDEN.test(name)))
}

/** Where the server notes the browsers that it runs; other programs could find and drive them through it. */
export function browserRegistryDir(profileDir: string): string {
  return join(profileDir, 'automation-registry')
}
