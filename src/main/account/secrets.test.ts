import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { Redactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import type { Vault } from '@velmora/platform'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { SecretStore } from './secrets.ts'

const KEY = 'anthropic.apiKey'
let dir: string
let file: string
let redactor: Redactor

/** Seals by reversing the text. */
const vault = {
  available: async () => true,
  seal: async (text: string) => Buffer.from(reverse(text)),
  open: async (data: Uint8Array) => ({ text: reverse(Buffer.from(data).toString()), sealAgain: false }),
} satisfies Vault
const reverse = (text: string) => [...text].reverse().join('')
const open = (changes: Partial<Vault> = {}, alwaysHidden: string[] = []) =>
  SecretStore.open({ file, redactor, alwaysHidden, vault: { ...vault, ...changes } })

beforeEach(() => {
  dir = temporaryFolder()
  file = join(dir, 'secrets.json')
  redactor = new Redactor()
})

test('a secret is stored sealed, survives a restart and is hidden from then on', async () => {
  await (await open()).set(KEY, 'correct-horse')
  expect(readFileSync(file, 'utf8')).not.toContain('correct-horse')
  if (process.platform !== 'win32') expect(statSync(file).mode & 0o777).toBe(0o600)

  redactor = new Redactor()
  const secrets = await open()
  expect(secrets.get(KEY)).toBe('correct-horse')
  expect(secrets.status(KEY)).toEqual({ set: true, hint: '····orse', problem: null })
  expect(redactor.redact('It is correct-horse.')).toBe('It is [REDACTED].')
  await secrets.delete(KEY)
  expect(secrets.status(KEY)).toEqual({ set: false, hint: null, problem: null })
  expect(redactor.redact('correct-horse')).toBe('[REDACTED]')
  expect((await open()).get(KEY)).toBeUndefined()
})

test('a replaced value may be shown again, unless something else still uses it', async () => {
  const secrets = await open({}, ['from-environment'])
  await secrets.set('connection.a', 'shared-token')
  await secrets.set('connection.b', 'shared-token')
  await secrets.set('connection.a', 'from-environment')
  expect(redactor.redact('shared-token')).toBe('[REDACTED]')
  await secrets.set('connection.a', 'second-token')
  expect(redactor.redact('from-environment')).toBe('[REDACTED]')
  await secrets.set('connection.b', 'third-token')
  expect(redactor.redact('shared-token')).toBe('shared-token')
})

test('changes of one secret end in the order they were asked for, and none loses another’s entry', async () => {
  const delays = [30, 0, 10]
  const secrets = await open({
    seal: async text => {
      await new Promise(done => setTimeout(done, delays.shift()))
      return vault.seal(text)
    },
  })
  await Promise.all([
    secrets.set(KEY, 'first-value'),
    secrets.set(KEY, 'second-value'),
    secrets.set('other', 'other-value'),
    secrets.delete('nothing'),
  ])
  const later = await open()
  expect([later.get(KEY), later.get('other')]).toEqual(['second-value', 'other-value'])
  await Promise.all([later.set(KEY, 'third-value'), later.delete(KEY)])
  expect((await open()).get(KEY)).toBeUndefined()
})

test('without protected storage nothing is saved, and saved secrets say so', async () => {
  await (await open()).set(KEY, 'correct-horse')
  const before = readFileSync(file, 'utf8')
  const secrets = await open({ available: () => Promise.reject(new Error('no keyring')) })
  expect(secrets.get(KEY)).toBeUndefined()
  expect(secrets.status(KEY).problem).toMatch(/^A saved key exists but .* is not available right now\.$/)
  await expect(secrets.set(KEY, 'new-value')).rejects.toThrow(/^Secure storage is not available/)
  expect(readFileSync(file, 'utf8')).toBe(before)
})

test('a keyring that is unlocked later opens the saved secrets with the next one', async () => {
  await (await open()).set('other', 'correct-horse')
  let unlocked = false
  const secrets = await open({ available: async () => unlocked })
  unlocked = true
  await secrets.set(KEY, 'new-value')
  expect([secrets.get(KEY), secrets.get('other')]).toEqual(['new-value', 'correct-horse'])
  expect(secrets.status('other').problem).toBeNull()
})

test('what is only locked is never taken for missing', async () => {
  await (await open()).set(KEY, 'correct-horse')
  let unlocked = false
  const secrets = await open({ available: async () => unlocked })
  await expect(secrets.find(KEY)).rejects.toThrow(/^A saved key exists/)
  expect([secrets.isLocked(KEY), secrets.isLocked('other')]).toEqual([true, false])
  expect(await secrets.find('other')).toBeUndefined()
  unlocked = true
  expect(await secrets.find(KEY)).toBe('correct-horse')
})

test('the start does not wait for a locked keyring, and its secrets come when it opens', async () => {
  await (await open()).set(KEY, 'correct-horse')
  const asked: ((unlocked: boolean) => void)[] = []
  const secrets = await open({ available: () => new Promise(answer => asked.push(answer)) })
  expect(secrets.status(KEY)).toMatchObject({ set: false, problem: expect.stringMatching(/not available/) })
  const heard = vi.fn()
  secrets.subscribe(heard)
  asked[0]?.(false)
  await vi.waitFor(() => expect(heard).toHaveBeenCalledOnce(), 10_000)

  // Unlocked meanwhile, it opens for whoever needs the key.
  const retried = secrets.retry()
  await vi.waitFor(() => expect(asked).toHaveLength(2), 10_000)
  asked[1]?.(true)
  await retried
  expect(secrets.get(KEY)).toBe('correct-horse')
})

test('secrets come by themselves once the keyring is open, however late', async () => {
  await (await open()).set(KEY, 'correct-horse')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  let unlocked = false
  const available = vi.fn(async () => unlocked)
  const secrets = await open({ available, isOpen: async () => unlocked })
  await vi.advanceTimersByTimeAsync(24 * 3_600_000)
  unlocked = true
  await vi.advanceTimersByTimeAsync(300_000)
  await vi.waitFor(() => expect(secrets.get(KEY)).toBe('correct-horse'), 10_000)
  // Asking would have asked the user for a password each time.
  expect(available).toHaveBeenCalledTimes(2)
})

test('a value that can’t be opened is reported; one that can’t be sealed anew is kept', async () => {
  await (await open()).set(KEY, 'correct-horse')
  const foreign = await open({ open: () => Promise.reject(new Error('other account')) })
  expect(foreign.status(KEY).problem).toMatch(/could not be decrypted/)
  const secrets = await open({
    open: async data => ({ ...(await vault.open(data)), sealAgain: true }),
    seal: () => Promise.reject(new Error('disk full')),
  })
  expect(secrets.status(KEY)).toMatchObject({ set: true, problem: null })
})

test.each(['{"version": 2, "entries": {"a": {"data": "eA=="}}}', 'half a fi', '[]'])(
  'a file that reads %s is put aside, not overwritten',
  async content => {
    writeFileSync(file, content)
    const secrets = await open()
    await secrets.delete('a')
    expect(readdirSync(dir)).toEqual(['secrets.json'])
    await secrets.set(KEY, 'correct-horse')
    const aside = readdirSync(dir).filter(name => name !== 'secrets.json')
    expect(aside.map(name => readFileSync(join(dir, name), 'utf8'))).toEqual([content])
    expect((await open()).get(KEY)).toBe('correct-horse')
  },
)

test('while the file can’t be read, saving fails and loses nothing', async () => {
  rmSync(file, { force: true })
  file = dir
  const secrets = await open()
  expect(secrets.status(KEY).problem).toMatch(/^The saved keys could not be read/)
  await expect(secrets.set(KEY, 'correct-horse')).rejects.toThrow()
  expect(secrets.get(KEY)).toBeUndefined()
})
