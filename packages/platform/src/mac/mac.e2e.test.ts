import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startDesktop } from '../../../../test/support/desktop.ts'
import { startKeyring } from '../../../../test/support/keyring.ts'
import { createVault } from '../system/vault.ts'
import { keychain } from './keychain.ts'
import { createLaunchAgent } from './launchAgent.ts'
import { notices } from './notices.ts'

afterEach(() => vi.unstubAllEnvs())

/** The same library keeps the key in the keyring of a Linux desktop. */
test('a text sealed by one run is opened by the next', async () => {
  const desktop = await startDesktop()
  onTestFinished(() => desktop.stop())
  await startKeyring(desktop)
  vi.stubEnv('DBUS_SESSION_BUS_ADDRESS', desktop.env.DBUS_SESSION_BUS_ADDRESS)
  const first = createVault(keychain, expect.fail)
  expect(await first.available()).toBe(true)
  expect(await keychain.hasKey()).toBe(false)
  const sealed = await first.seal('sk-å-token')
  expect(Buffer.from(sealed).includes('token')).toBe(false)
  const second = createVault(keychain, expect.fail)
  expect(await second.available()).toBe(true)
  expect(await second.open(sealed)).toEqual({ text: 'sk-å-token', sealAgain: false })
})

test('a launch agent starts exactly this program, until it is taken back', () => {
  const folder = join(temporaryFolder(), 'LaunchAgents')
  const command = ['/Applications/A & B <1>.app/velmora']
  const login = createLaunchAgent({ command, settings: () => ({}), folder })
  expect(login.get().on).toBe(false)
  login.set(true, ['--hidden'])
  expect(login.get()).toEqual({ on: true, willStart: true })
  expect(readFileSync(join(folder, 'app.velmora.plist'), 'utf8')).toContain(
    '<array><string>/Applications/A &amp; B &lt;1>.app/velmora</string><string>--hidden</string></array>',
  )
  login.set(false, [])
  expect(login.get().on).toBe(false)
})

test('a notification passes its texts as they are, and says when it fails', async () => {
  const folder = temporaryFolder()
  const program = join(folder, 'osascript')
  const heard = join(folder, 'heard')
  writeFileSync(program, `#!/bin/sh\nprintf '%s\\n' "$@" > '${heard}'\nexit $EXIT\n`)
  chmodSync(program, 0o755)
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.stubEnv('EXIT', '1')
  const body = '" & (do shell script "id") & "'
  const failure = await new Promise(fail =>
    notices.show(
      { title: 'Velmora needs your approval', body, icon: new Uint8Array() },
      { click() {}, fail },
    ),
  )
  expect(failure).toContain('osascript')
  expect(readFileSync(heard, 'utf8').split('\n').slice(-3)).toEqual(['Velmora needs your approval', body, ''])
})
