import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { type BrowserOptions, defaultBrowserChannel, resolveBrowserOptions } from './BrowserOptions.ts'
import { everydayProfileRoots } from './everydayProfileRoots.ts'
import { buildServerSpec } from './serverSpec.ts'

const OPTIONS: BrowserOptions = { runtimePath: '/bin/node', profileDir: '/v/profile', outputDir: '/v/output' }
const IDLE =
  "The browser's idle timeout must be 0 (never close) or between one minute and one day, in milliseconds."
const SEPARATE = 'The browser profile folder and output folder must be separate folders.'

it.each<[string, Partial<BrowserOptions>]>([
  ['The browser needs the absolute path', { runtimePath: 'node', profileDir: 'profile' }],
  ['The browser profile folder must be an absolute path.', { profileDir: 'profile', outputDir: 'output' }],
  ['The browser output folder must be an absolute path.', { outputDir: '' }],
  [SEPARATE, { outputDir: '/v/profile/../profile' }],
  [SEPARATE, { outputDir: '/v/profile/output' }],
  ["not your everyday browser's profile.", { profileDir: join(homedir(), '.config/chromium/Default') }],
  [IDLE, { idleTimeoutMs: 59_999 }],
  [IDLE, { idleTimeoutMs: 90_000.5 }],
  [IDLE, { idleTimeoutMs: 86_400_001 }],
  ["The browser's navigation timeout must be", { navigationTimeoutMs: 999, actionTimeoutMs: 0 }],
  ["The browser's action timeout must be", { actionTimeoutMs: 600_001 }],
])('refuses options with: %s', (message, wrong) => {
  expect(() => resolveBrowserOptions({ ...OPTIONS, ...wrong })).toThrow(message)
})

it('knows the everyday profiles and the browser of each system', () => {
  const roots = everydayProfileRoots('win32', 'C:\\Users\\Ann', { LOCALAPPDATA: 'D:\\Local' })
  expect(roots).toHaveLength(12)
  expect(roots).toContain('D:\\Local\\Google\\Chrome\\User Data')
  expect(roots.at(-1)).toBe('C:\\Users\\Ann\\AppData\\Roaming\\Opera Software')
  expect(everydayProfileRoots('darwin', '/Users/ann')[1]).toBe(
    '/Users/ann/Library/Application Support/Microsoft Edge',
  )
  expect([defaultBrowserChannel('win32'), defaultBrowserChannel('darwin')]).toEqual(['msedge', 'chrome'])
})

it('starts the installed server with its own folders, and lets no variable loosen that', () => {
  vi.stubEnv('SOME_TOKEN', 'secret')
  onTestFinished(() => void vi.unstubAllEnvs())
  const env = {
    HTTP_PROXY: 'proxy',
    Node_Options: '--require x',
    PLAYWRIGHT_MCP_ALLOWED_ORIGINS: '*',
    PWTEST_SERVER_REGISTRY: '/shared',
    debug: '*',
  }
  const spec = buildServerSpec(resolveBrowserOptions({ ...OPTIONS, env, idleTimeoutMs: 0, headless: false }))
  expect(spec).toMatchObject({ command: '/bin/node', cwd: '/v/output' })
  expect(spec.env).toEqual({
    LANG: 'C.UTF-8',
    HTTP_PROXY: 'proxy',
    PWTEST_SERVER_REGISTRY: '/v/profile/automation-registry',
  })
  const [script = '', ...flags] = spec.args
  expect(existsSync(script)).toBe(true)
  expect(flags.join(' ')).toBe(
    '--config /v/profile/automation.json --browser chrome --user-data-dir /v/profile --output-dir /v/output --sandbox --block-service-workers --no-webmcp --snapshot-mode none --codegen none --caps pdf --timeout-action 10000 --timeout-settle 0 --timeout-navigation 30000 --idle-timeout 0 --file-paths absolute',
  )
})
