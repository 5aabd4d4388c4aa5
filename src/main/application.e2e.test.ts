import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { createDefaultOperatorAgent, SqliteStore } from '@velmora/core'
import { sampleTask } from '@velmora/core/testing'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../test/support/desktop.ts'
import { startKeyring } from '../../test/support/keyring.ts'
import { PATIENCE } from '../../test/support/patience.ts'
import { removeFolder } from '../../test/support/removeFolder.ts'

const program = fileURLToPath(new URL('../../dist/main/main.js', import.meta.url))
const running = new Set<ChildProcess>()
let desktop: Desktop
let folder: string

beforeAll(async () => {
  desktop = await startDesktop()
  // First of all: a program that asks for a keyring starts a locked one.
  await startKeyring(desktop)
  folder = mkdtempSync(join(tmpdir(), 'velmora-app-'))
})
/** What a failed test leaves behind must not disturb the next. */
afterEach(() => {
  for (const child of running) child.kill('SIGKILL')
})
afterAll(async () => {
  await desktop.stop()
  await removeFolder(folder)
})

/** Starts the built application as `npm start` does. */
function start(name: string, { args = [], env = {} }: { args?: string[]; env?: NodeJS.ProcessEnv } = {}) {
  const userData = join(folder, name)
  const child = spawn(process.execPath, [program, ...args], {
    env: { ...desktop.env, VELMORA_USER_DATA: userData, VELMORA_TEST_MODEL: 'steps', ...env },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  running.add(child)
  const ended = once(child, 'exit').then(([code]) => {
    running.delete(child)
    return code as number | null
  })
  return { child, ended, log: () => readFileSync(join(userData, 'logs/main.log'), 'utf8') }
}

test('the self-check passes on the real application', async () => {
  const file = join(folder, 'results/smoke.json')
  const checks = ['INDICATOR', 'MODELS', 'DISCOVERY', 'CONNECTIONS', 'AGENTS', 'SCHEDULE']
  const env = Object.fromEntries(checks.map(check => [`VELMORA_SMOKE_${check}`, '1']))
  const { ended } = start('smoke', { args: ['--smoke', file], env: { ...env, VELMORA_TEST_MODEL: '' } })
  const code = await ended
  const result = JSON.parse(readFileSync(file, 'utf8'))
  expect(result.error).toBeUndefined()
  expect(result).toMatchObject({
    ok: true,
    engineReady: true,
    security: {
      runtimeInPage: false,
      inlineScriptBlocked: true,
      evalBlocked: true,
      fetchBlocked: true,
      fileLoadBlocked: true,
      windowOpenBlocked: true,
    },
    indicator: { shown: true, hiddenAfterRelease: true },
  })
  expect(code).toBe(0)
})

test('a closed window comes back with the second start, and the end of the session pauses work in order', async () => {
  const taskId = await leaveTask(join(folder, 'life'))
  // The window of the test before may still be closing.
  await shows([])
  const { child, ended, log } = start('life', { env: { ANTHROPIC_API_KEY: 'sk-ant-not-for-others' } })
  const [window = ''] = await shows([expect.any(String)])
  const environments = await vi.waitFor(() => {
    const found = environmentsOfChildren(child.pid)
    // Those of the tool servers, which start last: the browser hides its own.
    expect(found).toContain('HOME=')
    return found
  }, PATIENCE)
  expect(environments).not.toContain('not-for-others')

  xdotool('windowactivate', '--sync', window, 'key', 'alt+F4')
  // Without a tray it asks whether to quit. The button that keeps it running has the focus.
  const both = await shows([expect.any(String), expect.any(String)])
  const question = both.find(found => found !== window) ?? ''
  xdotool('windowactivate', '--sync', question, 'key', 'Return')
  await shows([])
  expect(child.exitCode).toBeNull()

  expect(await start('life').ended).toBe(0)
  await shows([window])

  child.kill('SIGTERM')
  expect(await ended).toBe(0)
  expect(log()).toMatch(/services stopped\n$/)
  const store = await SqliteStore.open(join(folder, 'life/velmora.db'))
  expect(store.getTask(taskId)).toMatchObject({ state: 'paused', pauseReason: 'app_restarted' })
  store.close()
})

test('the stop shortcut stops everything from any program', async () => {
  const userData = join(folder, 'stop')
  const taskId = await leaveTask(userData)
  const { child, ended, log } = start('stop', { args: ['--hidden'] })
  await vi.waitFor(() => expect(log()).toContain('stop shortcut registered'), PATIENCE)
  xdotool('key', 'ctrl+alt+Escape')
  const store = await SqliteStore.open(join(userData, 'velmora.db'))
  await vi.waitFor(() => expect(store.getTask(taskId)?.pauseReason).toBe('global_stop'), 5_000)
  expect(store.getSetting('automation.enabled')).toBe(false)
  store.close()
  expect(windows()).toEqual([])
  child.kill('SIGTERM')
  expect(await ended).toBe(0)
})

test('while the browser cannot run, every start says so, and Velmora can still be ended', async () => {
  const programs = join(folder, 'programs')
  mkdirSync(programs, { recursive: true })
  const said = join(programs, 'said')
  writeFileSync(said, '')
  const browser = '#!/bin/sh\necho "libnss3.so: cannot open shared object file" >&2\nexit 127\n'
  writeFileSync(join(programs, 'browser'), browser, { mode: 0o755 })
  writeFileSync(join(programs, 'zenity'), `#!/bin/sh\necho "$@" >> '${said}'\n`, { mode: 0o755 })
  const env = {
    VELMORA_BROWSER: join(programs, 'browser'),
    PATH: `${programs}${delimiter}${desktop.env.PATH}`,
  }
  const messages = () => readFileSync(said, 'utf8').split('\n').length - 1
  const { child, ended } = start('no-browser', { env })
  await vi.waitFor(() => expect(messages()).toBe(1), PATIENCE)
  expect(readFileSync(said, 'utf8')).toContain('It says: libnss3.so: cannot open')
  expect(await start('no-browser', { env }).ended).toBe(0)
  await vi.waitFor(() => expect(messages()).toBe(2), PATIENCE)
  child.kill('SIGTERM')
  expect(await ended).toBe(0)
})

test('where an organisation forbids to control a browser, the next one is taken, or the user hears of it', async () => {
  const programs = join(folder, 'forbidden')
  mkdirSync(programs)
  const line = 'DevTools remote debugging is disallowed by the system admin.'
  const browser = join(programs, 'chromium')
  writeFileSync(browser, `#!/bin/sh\necho "${line}" >&2\n`, { mode: 0o755 })
  const PATH = `${programs}${delimiter}${desktop.env.PATH}`
  const { child, ended } = start('next-browser', { env: { PATH } })
  await shows([expect.any(String)])
  child.kill('SIGTERM')
  expect(await ended).toBe(0)

  const alone = start('forbidden-browser', { env: { VELMORA_BROWSER: browser } })
  await vi.waitFor(() => expect(alone.log()).toContain("doesn't let programs control this browser"), PATIENCE)
  alone.child.kill('SIGTERM')
  await alone.ended
})

test('a start that fails says why, in the result file too', async () => {
  const file = join(folder, 'failures/start.json')
  mkdirSync(join(folder, 'broken/velmora.db'), { recursive: true })
  expect(await start('broken', { args: ['--smoke', file] }).ended).toBe(1)
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual({
    ok: false,
    rendererLoaded: false,
    providers: [],
    error: expect.stringContaining('unable to open database file'),
  })
})

/** A queued task that works for longer than the test. */
async function leaveTask(userData: string): Promise<string> {
  mkdirSync(userData, { recursive: true })
  const store = await SqliteStore.open(join(userData, 'velmora.db'))
  store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
  const task = sampleTask('task_long', { intent: '[test-steps:50:5000]', state: 'queued' })
  store.insertTask(task)
  store.close()
  return task.id
}

/** What the programs that a process has started see; one that just ended counts no more. */
function environmentsOfChildren(pid: number | undefined): string {
  const children = execFileSync('pgrep', ['-P', String(pid)], { encoding: 'utf8' })
    .trim()
    .split('\n')
  return children
    .map(child => {
      try {
        return readFileSync(`/proc/${child}/environ`, 'utf8')
      } catch {
        return ''
      }
    })
    .join()
}

/** Waits until these windows of the application are on the screen. */
function shows(expected: readonly unknown[]): Promise<readonly string[]> {
  return vi.waitFor(() => {
    const found = windows()
    expect(found).toEqual(expected)
    return found
  }, PATIENCE)
}

/** A new window lies outside the screen until it has its first picture. */
function windows(): readonly string[] {
  try {
    const found = xdotool('search', '--onlyvisible', '--name', 'Velmora$').split('\n').filter(Boolean)
    return found.filter(window => /Position: \d/.test(xdotool('getwindowgeometry', window)))
  } catch {
    // No window has the name.
    return []
  }
}

function xdotool(...args: string[]): string {
  return execFileSync('xdotool', args, {
    env: desktop.env,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  })
}
