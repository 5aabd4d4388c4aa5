import { SqliteStore } from '@velmora/core'
import { Deferred } from '@velmora/ground'
import { generateSigningKeyPair, publicKeyRaw } from '@velmora/protocol'
import type { HostIdentity } from '@velmora/remote-host'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { startAccountService, type TestAccountService } from '../testing/accountService.ts'
import { openSecrets } from '../testing/openSecrets.ts'
import { AccountManager } from './AccountManager.ts'
import { protectedPreviewHeaders, resolveApiOrigin } from './accountOrigin.ts'
import type { SecretStore } from './secrets.ts'

let service: TestAccountService
let store: SqliteStore
/** Opens an address as the user's browser does, and goes where it is sent. */
let browser: (url: string) => Promise<unknown>
let identity: HostIdentity
const applyRevocation = vi.fn(async () => {})
const changed = vi.fn()

beforeEach(async () => {
  vi.stubEnv('ANTHROPIC_API_KEY', '')
  service = await startAccountService()
  store = await SqliteStore.open(':memory:')
  browser = url => fetch(url)
  const signingKey = await generateSigningKeyPair()
  const raw = await publicKeyRaw(signingKey.publicKey)
  identity = { hostId: 'host-desk-1', hostName: 'Desk', signingKey, publicKeyRaw: raw }
})
afterEach(() => {
  vi.unstubAllEnvs()
  vi.clearAllMocks()
})

async function openAccount(secrets?: SecretStore, reach: typeof fetch = fetch, apiOrigin = service.origin) {
  const account = new AccountManager({
    store,
    secrets: secrets ?? (await openSecrets()),
    fetch: reach,
    log: { info() {}, warn() {}, error() {} },
    apiOrigin,
    apiHeaders: {},
    version: '1.0',
    hostIdentity: async () => identity,
    applyRevocation,
    askApproval() {},
    changed,
    openExternal: url => void browser(url),
  })
  onTestFinished(() => account.stop())
  return account
}

test('signing in runs in the browser, and the computer joins the account', async () => {
  const account = await openAccount()
  expect(account.status()).toMatchObject({ state: 'signed_out', aiSource: 'local', problem: null })
  expect(account.nodeAccount()).toMatchObject({ ok: false })
  const answered = new Deferred<void>()
  browser = async url => {
    await answered.promise
    await fetch(url)
  }
  const both = [account.signIn(), account.signIn()]
  await expect.poll(() => account.status().state).toBe('signing_in')
  answered.resolve()
  for (const status of await Promise.all(both))
    expect(status).toMatchObject({
      state: 'signed_in',
      user: { email: 'ada@example.com', emailVerified: true },
      device: { enrolled: true, certExpiresAt: expect.any(String) },
      problem: null,
    })
  expect(service.sessions.size).toBe(1)
  await expect.poll(() => service.landed).toBe('signed-in')
  expect(account.nodeAccount()).toEqual({ ok: true, deviceId: 'dev_1', accountId: 'acc_1' })
  expect(account.trust()?.hostCert()?.body.deviceId).toBe('host-desk-1')

  expect(await account.apiKeys.create('Editor')).toMatchObject({
    key: { name: 'Editor' },
    secret: 'vk_abcdef',
  })
  expect(await account.apiKeys.list()).toMatchObject([{ id: 'key_0', revokedAt: null }])
  await account.apiKeys.revoke('key_0')
  expect(await account.apiKeys.list()).toEqual([])

  const trust = account.trust()
  expect(await account.signOut()).toMatchObject({ state: 'signed_out' })
  expect(service).toMatchObject({ devices: { size: 0 }, sessions: { size: 0 } })
  expect([account.trust(), account.relayUrl(), trust?.accountId()]).toEqual([undefined, undefined, undefined])
  await expect(account.apiKeys.list()).rejects.toThrow('Sign in to use the API.')
})

test('a computer that starts before its network knows its account soon after', async () => {
  const secrets = await openSecrets()
  await (await openAccount(secrets)).signIn()
  let isAway = true
  const account = await openAccount(secrets, (...request) =>
    isAway ? Promise.reject(new Error('offline')) : fetch(...request),
  )
  await account.start()
  expect(account.unreachable()).toMatch(/could not be reached/)
  isAway = false
  await expect.poll(() => account.trust()?.accountId()).toBe('acc_1')
  expect(account.unreachable()).toBeNull()
})

test('a sign-in that somebody else answers, or nobody, leaves nobody signed in', async () => {
  const account = await openAccount()
  const stranger = new Promise<Response>(resolve => {
    browser = async url => {
      const port = new URL(url).searchParams.get('port')
      resolve(await fetch(`http://127.0.0.1:${port}/callback?state=guessed&code=x`))
    }
  })
  const signingIn = account.signIn()
  expect((await stranger).status).toBe(400)
  expect(account.status().state).toBe('signing_in')
  account.cancelSignIn()
  expect(await signingIn).toMatchObject({ state: 'signed_out', problem: 'Sign-in was not completed.' })

  browser = async () => {
    throw new Error('unreachable')
  }
  service.ready = 404
  expect((await account.signIn()).problem).toMatch(/^Velmora accounts are not available yet/)
})

test('an address that isn’t confirmed joins nothing; an ended session asks to sign in again', async () => {
  service.user.emailVerified = false
  const account = await openAccount()
  expect(await account.signIn()).toMatchObject({
    state: 'signed_in',
    device: { enrolled: false },
    problem: 'Confirm your email address to finish signing in.',
  })
  service.user.emailVerified = true
  for (const status of await Promise.all([account.resendVerification(), account.refresh()]))
    expect(status).toMatchObject({ device: { enrolled: true }, problem: null })
  expect(service.devices.size).toBe(1)

  service.sessions.clear()
  expect(await account.refresh()).toMatchObject({
    state: 'expired',
    problem: 'Your sign-in on this computer has ended. Sign in again.',
  })
  expect(account.managedToken()).toBeUndefined()
})

test('the certificate is renewed in its last twelve hours, and anew when the service forgot the computer', async () => {
  service.certificateMs = 12 * 3_600_000 + 600_000
  const account = await openAccount()
  await account.signIn()
  await account.refresh()
  expect(service.requests.filter(request => request.includes('/renew'))).toEqual([])
  service.certificateMs = 12 * 3_600_000
  identity = { ...identity, hostId: 'host-desk-2' }
  await account.refresh()
  expect([...service.devices.keys()]).toEqual(['dev_1', 'dev_2'])
  await account.refresh()
  expect(service.requests.filter(request => request.endsWith('/renew'))).toEqual([
    'POST /api/devices/dev_2/renew',
  ])
  service.devices.clear()
  await account.refresh()
  expect([...service.devices.keys()]).toEqual(['dev_1'])
})

test('removed devices are handed on once; this computer’s own removal ends its membership', async () => {
  const account = await openAccount()
  await account.signIn()
  const statement = service.remove('phone')
  service.remove('host-desk-1', 'host', Date.now() - 60_000)
  await account.start()
  expect(applyRevocation).toHaveBeenCalledWith(statement)
  expect(account.status().device?.enrolled).toBe(true)
  const trust = account.trust()
  const { revokedAt } = statement.body
  expect(trust?.isRevoked('acc_1', 'phone', revokedAt)).toBe(true)
  expect(trust?.isRevoked('acc_1', 'phone', revokedAt + 1)).toBe(false)
  // An older statement, which the relay may repeat, makes no earlier certificate valid again.
  trust?.noteRevocation({ ...statement.body, v: 1, type: 'device_revoked', kind: 'remote', revokedAt: 1 })
  expect(trust?.isRevoked('acc_1', 'phone', revokedAt)).toBe(true)

  service.remove('host-desk-1', 'host', Date.now() + 1000)
  service.remove('tablet')
  account.stop()
  await account.start()
  expect(applyRevocation).toHaveBeenCalledTimes(3)
  expect(account.trust()).toBeUndefined()
})

test('whoever signs in anew hears of every removal: it may be another account', async () => {
  const account = await openAccount()
  for (const count of [1, 2]) {
    await account.signIn()
    if (count === 1) service.remove('phone')
    await account.start()
    expect(applyRevocation).toHaveBeenCalledTimes(count)
    await account.signOut()
    account.stop()
  }
})

test('without an account service nobody is signed in, and a session of an earlier one goes nowhere', async () => {
  const secrets = await openSecrets()
  await secrets.set('account.session', 'session-1')
  const reach = vi.fn(fetch)
  const account = await openAccount(secrets, reach, '')
  await account.start()
  expect(await account.signIn()).toMatchObject({
    state: 'signed_out',
    problem: 'Accounts aren’t available yet.',
  })
  expect(reach).not.toHaveBeenCalled()
})

test('who had a key is asked for it once it can’t be read any more, and for no model', async () => {
  const secrets = await openSecrets()
  const account = await openAccount(secrets)
  expect(account.aiSource()).toBe('local')
  vi.spyOn(secrets, 'status').mockReturnValue({ set: false, hint: null, problem: 'Enter it again.' })
  expect(account.aiSource()).toBe('byok')
})

test('only a development build speaks with another service, and never in the clear over a network', () => {
  const env = {
    VELMORA_API_ORIGIN: ' https://preview.example/app ',
    VELMORA_API_PROTECTION_TOKEN: 'let-me-in',
  }
  expect(resolveApiOrigin(false, env)).toBe('https://preview.example')
  expect(resolveApiOrigin(true, env)).toBe(resolveApiOrigin(false, {}))
  expect(Object.values(protectedPreviewHeaders(false, env))).toEqual(['let-me-in'])
  expect(protectedPreviewHeaders(true, env)).toEqual({})
  expect(() => resolveApiOrigin(false, { VELMORA_API_ORIGIN: 'http://preview.example' })).toThrow(
    'The account service must be https:// (or this computer, in development).',
  )
})
