import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { PATIENCE } from '../../../../test/support/patience.ts'
import { createBus } from './bus.ts'
import { createSystemServices } from './createSystemServices.ts'
import { createDisplay } from './display.ts'

let desktop: Desktop
beforeAll(async () => {
  desktop = await startDesktop()
})
afterAll(() => desktop.stop())

function openServices(
  env: NodeJS.ProcessEnv,
  program = '',
  warn = (_text: string): unknown => undefined,
  settings: Readonly<Record<string, string>> = {},
) {
  const display = createDisplay(env.DISPLAY, warn)
  return createSystemServices({ command: [program], settings: () => settings, warn, env, display })
}

/** A program that writes down its arguments, one a line. */
function recorder(name: string): { program: string; folder: string; calls: () => string[] } {
  const folder = join(desktop.home, 'programs $1')
  const program = join(folder, name)
  mkdirSync(folder, { recursive: true })
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" >> "$0.log"\n`, { mode: 0o755 })
  const log = `${program}.log`
  return {
    program,
    folder,
    calls: () => (existsSync(log) ? readFileSync(log, 'utf8').trim().split('\n') : []),
  }
}

test('opens web addresses only, and shows files in the file manager or else their folder', async () => {
  const opener = recorder('xdg-open')
  const env = { ...desktop.env, PATH: `${opener.folder}${delimiter}${desktop.env.PATH}` }
  const services = openServices(env)
  await services.desktop.openAddress('https://example.com/?a=1&b=$(id)')
  await expect(services.desktop.openAddress('file:///etc/passwd')).rejects.toThrow('Only web addresses')
  await services.desktop.showInFolder('/somewhere/my file')
  expect(opener.calls()).toEqual(['https://example.com/?a=1&b=$(id)', '/somewhere'])

  const managers = createBus('session', desktop.env.DBUS_SESSION_BUS_ADDRESS, () => undefined)
  const manager = await managers.connect()
  const show = vi.fn()
  manager?.serve('/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1', {
    properties: {},
    methods: { ShowItems: { takes: 'ass', run: show } },
  })
  await manager?.own('org.freedesktop.FileManager1')
  await services.desktop.showInFolder('/somewhere/my file')
  expect(show).toHaveBeenCalledWith(['file:///somewhere/my%20file'], '')
  await managers.close()
})

test('the login item starts the program with exactly its arguments, until it is turned off', async () => {
  const velmora = recorder('velmora "5"')
  const { login } = openServices(desktop.env, velmora.program)
  expect(login.get().on).toBe(false)
  login.set(true, ['/opt/a \\b`c 50%', '--hidden'])
  expect(login.get()).toEqual({ on: true, willStart: true })
  execFileSync('gio', ['launch', join(desktop.home, '.config/autostart/velmora.desktop')], {
    env: desktop.env,
  })
  await vi.waitFor(() => expect(velmora.calls()).toEqual(['/opt/a \\b`c 50%', '--hidden']), PATIENCE)
  login.set(false, [])
  expect(login.get().on).toBe(false)
})

test('a Velmora with a data folder of its own starts at login with that one', async () => {
  const velmora = recorder('print-settings')
  writeFileSync(velmora.program, '#!/bin/sh\necho "$VELMORA_USER_DATA" "$@" > "$0.log"\n')
  const { login: standard } = openServices(desktop.env, velmora.program)
  const settings = { VELMORA_USER_DATA: '/srv/my data' }
  const { login } = openServices(desktop.env, velmora.program, undefined, settings)
  login.set(true, ['--hidden'])
  expect(standard.get().on).toBe(false)
  const autostart = join(desktop.home, '.config/autostart')
  const [entry = ''] = readdirSync(autostart)
  execFileSync('gio', ['launch', join(autostart, entry)], { env: desktop.env })
  await vi.waitFor(() => expect(velmora.calls()).toEqual(['/srv/my data --hidden']), PATIENCE)
  login.set(false, [])
})

test('without a desktop every service says at once that it is missing', async () => {
  const warnings: string[] = []
  const services = openServices({}, '', text => warnings.push(text))
  services.tray.create().setTip('nothing to see')
  services.power.on('suspend', () => undefined)
  expect(await services.notices.supported()).toBe(false)
  expect(await services.vault.available()).toBe(false)
  expect(await services.hotkey.register('Control+Alt+Escape', () => undefined)).toBe('unsupported')
  expect(await services.screens()).toEqual([])
  expect(services.tray.supported()).toBe(false)
  await vi.waitFor(() => expect(warnings).toHaveLength(2), PATIENCE)
})

test('uses the display also while its keys cannot be read', async () => {
  vi.stubEnv('XAUTHORITY', desktop.home)
  onTestFinished(() => void vi.unstubAllEnvs())
  const display = createDisplay(desktop.env.DISPLAY, () => undefined)
  expect(await display.connect()).not.toBeNull()
  await display.close()
})
