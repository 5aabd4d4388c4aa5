import { expect } from 'vitest'
import type { DeviceView, PairingStart, RemoteStatus } from '../../../src/shared/bridge/index.ts'
import { SIGNED_OUT } from '../../testing/account.ts'
import { NODE_OFF, REMOTE_OFF, REMOTE_ONLINE, sampleDevice } from '../../testing/devices.ts'
import { lookAt } from '../../testing/lookAt.ts'
import { minutesAgo } from '../../testing/samples.ts'
import { test } from '../../testing/test.ts'

const route = { view: 'settings', section: 'devices' } as const
const REQUEST = {
  deviceId: 'tablet-1',
  name: 'Ana’s tablet',
  platform: 'Android 16, Chrome',
  fingerprint: '7KQ2-M4XD-9RTB',
  keyChanged: false,
  askedAt: minutesAgo(1),
}

test('Every part of the page reads well, also in the smallest window', async ({ open }) => {
  for (const [size, width, height] of [
    ['large', 1200, 800],
    ['small', 880, 600],
  ] as const) {
    const { page } = await open({
      route,
      width,
      height,
      answers: {
        listDeviceApprovals: () => [REQUEST],
        startPairing: () => ({
          code: 'eyJ2IjoxLCJyZWxheVVybCI6'.repeat(14),
          expiresAt: minutesAgo(-5),
          copied: true,
        }),
        getNodeStatus: () => ({
          ...NODE_OFF,
          enabled: true,
          state: 'connected',
          reason: 'Connected. Your other devices can use this computer’s model.',
          served: 1234,
          lastRequestAt: minutesAgo(12),
        }),
      },
    })
    const faults: string[] = []
    const look = async (part: string, name: string) => {
      await page.getByRole('article', { name }).evaluate(card => card.scrollIntoView())
      faults.push(...(await lookAt(page, `devices-${part}-${size}`)))
    }
    await page.getByRole('article', { name: 'Old tablet' }).waitFor()
    faults.push(...(await lookAt(page, `devices-${size}`)))
    await look('remote', 'Remote control')
    await page.getByRole('button', { name: 'Pair a device' }).click()
    await page.getByRole('button', { name: 'Change PIN' }).click()
    await look('pairing', 'Remote control')
    await look('list', 'Ana’s phone')
    const modes = page.getByRole('radiogroup', { name: 'How notifications are sent' })
    expect(await modes.evaluate(group => group.scrollWidth - group.clientWidth)).toBe(0)
    expect(faults).toEqual([])
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBe(width)
  }
})

test('A pairing code stays until its own pairing is over', async ({ open }) => {
  let status: RemoteStatus = { ...REMOTE_ONLINE, online: false, unreachable: 'getaddrinfo ENOTFOUND relay' }
  const codes: PairingStart[] = [
    { code: 'first-code', expiresAt: minutesAgo(-5), copied: true },
    { code: 'second-code', expiresAt: minutesAgo(-6), copied: false },
  ]
  const { page, bridge, send } = await open({
    route,
    answers: {
      getRemoteStatus: () => status,
      startPairing: () => codes.shift() ?? Promise.reject(new Error('No code.')),
      cancelPairing: () => {},
    },
  })
  const changed = async (pairing: RemoteStatus['pairing']) => {
    status = { ...status, pairing }
    await send({ type: 'devices.changed' })
  }
  const pair = page.getByRole('button', { name: 'Pair a device' })
  const code = page.getByLabel('Pairing code')
  await pair.click()
  await page.getByText('Valid in 5 min · already copied').waitFor()
  await changed({ expiresAt: minutesAgo(-5) })
  await page.getByRole('button', { name: 'Copy', exact: true }).click()
  await page.getByRole('button', { name: 'Copied' }).waitFor()
  await page.getByRole('button', { name: 'Cancel', exact: true }).click()
  expect(bridge.callsOf('cancelPairing')).toHaveLength(1)
  await pair.click()
  // What the status still says is of the code before.
  await changed(null)
  expect(await code.inputValue()).toBe('second-code')
  await page.getByText('Valid in 6 min', { exact: true }).waitFor()
  await changed({ expiresAt: minutesAgo(-6) })
  await changed(null)
  await page.getByText('Pairing answered').waitFor()
  expect(await code.count()).toBe(0)
  await pair.click()
  await page.getByRole('alert').getByText('No code.').waitFor()
})

test('A device’s rights are changed one after another, each on top of what is stored', async ({ open }) => {
  let device = sampleDevice({ permissions: ['view', 'start', 'approve', 'approve_consequential'] })
  const change = (fields: Partial<DeviceView>) => {
    device = { ...device, ...fields }
    return [device]
  }
  const { page, bridge } = await open({
    route,
    answers: {
      getRemoteStatus: () => ({ ...REMOTE_ONLINE, pinSet: false }),
      listDevices: () => [device],
      setDevicePermissions: (_id, permissions) => change({ permissions }),
      setDeviceExpiry: (_id, days) => change({ expiresAt: days === null ? null : minutesAgo(-days * 1440) }),
      testDeviceNotification: () => ({ ok: false, error: 'the push service answered 500' }),
      revokeDevice: () => change({ revoked: true }),
    },
  })
  const box = (name: RegExp) => page.getByRole('checkbox', { name })
  await box(/^See progress/).waitFor()
  device = { ...device, permissions: ['view', 'approve', 'approve_consequential'] }
  await box(/^Approve actions/).click()
  await expect.poll(() => bridge.callsOf('setDevicePermissions')).toEqual([['phone-1', ['view']]])
  await expect.poll(() => box(/^Start/).isChecked()).toBe(false)
  expect(await box(/set a PIN first/).isDisabled()).toBe(true)

  // A key only opens the list: an end of access is never chosen in passing.
  await page.getByLabel('Access of Ana’s phone').focus()
  await page.keyboard.press('ArrowDown')
  expect(bridge.callsOf('setDeviceExpiry')).toEqual([])
  await page.keyboard.press('Escape')
  await page.getByLabel('Access of Ana’s phone').selectOption('30 days from now')
  await page.getByText(/^Access ends in 30 days/).waitFor()

  await page.getByRole('button', { name: 'Send a test' }).click()
  await page.getByRole('alert').getByText('the push service answered 500').waitFor()
  await page.getByRole('button', { name: 'Revoke access' }).click()
  await page.getByRole('button', { name: 'Yes, revoke access' }).click()
  await page.getByText('This device can no longer connect.').waitFor()
  expect(await page.getByRole('switch', { name: /^Notifications for/ }).count()).toBe(0)
})

test('Off and signed out, the page says what is missing', async ({ open }) => {
  const { page, bridge } = await open({
    route,
    answers: {
      getRemoteStatus: () => REMOTE_OFF,
      listDevices: () => [],
      getAccountStatus: () => SIGNED_OUT,
      getNodeStatus: () => ({ ...NODE_OFF, enabled: true, state: 'waiting', reason: 'Not serving yet.' }),
      setAcceptRemote: () => {
        throw new Error('The database is busy.')
      },
      setRelayUrl: () => {
        throw new Error('Use a wss:// relay address.')
      },
    },
  })
  await page.getByText('No devices paired.').waitFor()
  await page.getByText('Off — no relay set').waitFor()
  expect(await page.getByRole('button', { name: 'Turn off' }).isDisabled()).toBe(true)
  await page.getByLabel('Relay').fill('http://relay')
  await page.keyboard.press('Enter')
  await page.getByRole('alert').getByText('Use a wss:// relay address.').waitFor()
  expect(bridge.callsOf('setRelayUrl')).toEqual([['http://relay']])
  const accept = page.getByRole('switch', { name: 'Accept requests from my other devices' })
  await accept.click()
  await page.getByText('The database is busy.').waitFor()
  expect(await accept.getAttribute('aria-checked')).toBe('true')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByRole('heading', { name: 'Account and AI' }).waitFor()
})
