import { spawn } from 'node:child_process'
import { createBus } from '../../packages/platform/src/system/bus.ts'
import type { Desktop } from './desktop.ts'

/** Starts the desktop's real keyring, unlocked as after a login. It ends with the desktop. */
export async function startKeyring({ env }: Desktop): Promise<void> {
  const args = ['--foreground', '--unlock', '--components=secrets']
  const keyring = spawn('gnome-keyring-daemon', args, { env, stdio: ['pipe', 'ignore', 'ignore'] })
  keyring.stdin.end('password')
  const bus = createBus('session', env.DBUS_SESSION_BUS_ADDRESS, () => {})
  const connection = await bus.connect()
  await new Promise<void>(resolve =>
    connection?.follow('org.freedesktop.secrets', present => present && resolve()),
  )
  await bus.close()
}
