import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Desktop, startDesktop } from '../../../../test/support/desktop.ts'
import { startKeyring } from '../../../../test/support/keyring.ts'
import { createBus } from './bus.ts'
import { keyringOf } from './keyring.ts'
import { createVault } from './vault.ts'

let desktop: Desktop
beforeAll(async () => {
  desktop = await startDesktop()
})
afterAll(() => desktop.stop())

const SERVICE = {
  name: 'org.freedesktop.secrets',
  path: '/org/freedesktop/secrets',
  interface: 'org.freedesktop.Secret.Service',
}

/** A vault as a newly started Velmora has it. */
function openVault(address = desktop.env.DBUS_SESSION_BUS_ADDRESS) {
  const warnings: string[] = []
  const bus = createBus('session', address, text => warnings.push(text))
  return { bus, warnings, vault: createVault(keyringOf(bus), text => warnings.push(text)) }
}

test('a text sealed by one run is opened by the next, and never after a change', async () => {
  await startKeyring(desktop)
  const first = openVault()
  expect(await first.vault.available()).toBe(true)
  const sealed = await first.vault.seal('sk-å-token')
  expect(Buffer.from(sealed).includes('token')).toBe(false)
  await first.bus.close()

  const second = openVault()
  expect(await second.vault.open(sealed)).toEqual({ text: 'sk-å-token', sealAgain: false })
  const changed = Uint8Array.from(sealed, (byte, place) => (place === sealed.length - 1 ? byte ^ 1 : byte))
  await expect(second.vault.open(changed)).rejects.toThrow('no longer has')

  expect(await second.vault.isOpen?.()).toBe(true)
  const connection = await second.bus.connect()
  const [collection] = (await connection?.call(SERVICE, 'ReadAlias', 's', ['default'])) ?? []
  await connection?.call(SERVICE, 'Lock', 'ao', [[collection]])
  expect(await second.vault.isOpen?.()).toBe(false)
  await second.bus.close()
})

test('nobody is asked for a password before there is something to seal', async () => {
  // The bus starts the keyring of a user who has none yet.
  const other = await startDesktop()
  const { bus, vault } = openVault(other.env.DBUS_SESSION_BUS_ADDRESS)
  expect(await vault.available()).toBe(true)
  await bus.close()
  await other.stop()
})

test.each([
  ['no bus is known', ''],
  ['the bus is gone', 'unix:path=/nowhere/bus'],
])('says at once that nothing is protected when %s', async (_, address) => {
  const { vault, warnings } = openVault(address)
  expect(await vault.available()).toBe(false)
  await expect(vault.seal('secret')).rejects.toThrow()
  expect(warnings).toHaveLength(1)
})
