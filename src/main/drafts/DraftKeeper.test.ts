import { cpSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { Deferred, Redactor } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import { DraftKeeper } from './DraftKeeper.ts'

const SECRET = 'use sk-ant-abcdefghijklmnop1234 for it'
let folder: string
let hasKeyring: boolean

/** Seals by reversing the text. */
const reverse = (text: string) => [...text].reverse().join('')
const vault = {
  available: async () => hasKeyring,
  seal: async (text: string) => Buffer.from(reverse(text)),
  open: async (data: Uint8Array) => ({ text: reverse(Buffer.from(data).toString()), sealAgain: false }),
}
const start = () => new DraftKeeper({ folder, vault, redactor: new Redactor(), log: { warn: () => {} } })
const onDisk = () => readdirSync(folder).map(name => readFileSync(join(folder, name), 'utf8'))

beforeEach(() => {
  folder = join(temporaryFolder(), 'drafts')
  hasKeyring = true
})

test('what was begun survives the program until it is ended', async () => {
  const keeper = start()
  await Promise.all([
    keeper.keep('box/home', 'List the inv'),
    keeper.keep('box/home', 'List the invoices'),
    keeper.keep('box/schedule/new', { name: 'Morning', job: { budgetUsd: null } }),
    keeper.keep('code/a', { text: 'const a = 1' }),
  ])
  if (process.platform !== 'win32')
    for (const name of readdirSync(folder)) expect(statSync(join(folder, name)).mode & 0o077).toBe(0)
  writeFileSync(join(folder, 'damaged.json'), '{"place":')

  const next = start()
  expect(await next.list('box/')).toEqual({
    'box/home': 'List the invoices',
    'box/schedule/new': { name: 'Morning', job: { budgetUsd: null } },
  })
  await next.keep('box/home', null)
  await next.keep('box/schedule/new', null)
  expect(await start().list('')).toEqual({ 'code/a': { text: 'const a = 1' } })
})

test('a text that was on its way to the disk when the program was ended comes back if it is whole', async () => {
  const keeper = start()
  await keeper.keep('box/home', 'List the inv')
  const kept = keeper.keep('box/home', 'List the invoices')
  while (!onDisk().join().includes('invoices"}')) await setImmediate()
  const atItsEnd = `${folder}-at-its-end`
  cpSync(folder, atItsEnd, { recursive: true })
  await kept
  folder = atItsEnd
  expect(readdirSync(folder)).toHaveLength(2)
  writeFileSync(join(folder, '.cut.json.velmora-1.tmp'), '{"place":"box/home","draft":"List the invoices o')

  expect(await start().list('')).toEqual({ 'box/home': 'List the invoices' })
  expect(readdirSync(folder)).toHaveLength(1)
})

test('a secret is sealed, and without a keyring never reaches the disk', async () => {
  const keeper = start()
  await keeper.keep('box/home', SECRET)
  expect(onDisk().join()).not.toContain('sk-ant')
  expect(await start().list('')).toEqual({ 'box/home': SECRET })

  hasKeyring = false
  await keeper.keep('box/home', SECRET)
  await keeper.keep('code/.env', { text: SECRET })
  expect(await keeper.list('')).toEqual({ 'box/home': SECRET, 'code/.env': { text: SECRET } })
  expect(await start().list('')).toEqual({ 'box/home': 'use [REDACTED] for it' })
})

test('what can’t be written now is written once it can', async () => {
  writeFileSync(folder, 'a file in the folder’s place')
  const keeper = start()
  await keeper.keep('box/home', 'one')
  expect(await keeper.settle()).toBe(false)
  rmSync(folder)
  expect(await keeper.settle()).toBe(true)
  expect(await start().list('')).toEqual({ 'box/home': 'one' })
})

test('what still waits for the keyring is not safe yet', async () => {
  const keeper = new DraftKeeper({
    folder,
    vault: { ...vault, seal: () => new Promise(() => {}) },
    redactor: new Redactor(),
    log: { warn: () => {} },
  })
  await keeper.list('')
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  void keeper.keep('box/home', SECRET)
  const isSafe = keeper.settle()
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await isSafe).toBe(false)
})

test('while one text holds up the others, they outlive the program all the same', async () => {
  const opened = new Deferred<void>()
  const seal = (text: string) => opened.promise.then(() => vault.seal(text))
  const keeper = new DraftKeeper({
    folder,
    vault: { ...vault, seal },
    redactor: new Redactor(),
    log: { warn: () => {} },
  })
  await keeper.keep('box/reply', 'Thank')
  const all = [keeper.keep('box/home', SECRET)]
  await setImmediate()
  const afterItsEnd = (name: string) => {
    cpSync(folder, `${folder}-${name}`, { recursive: true, preserveTimestamps: true })
    return new DraftKeeper({
      folder: `${folder}-${name}`,
      vault,
      redactor: new Redactor(),
      log: { warn: () => {} },
    }).list('')
  }
  all.push(keeper.keep('box/reply', 'Thank you'), keeper.keep('box/search', 'an'))
  await expect.poll(() => onDisk().filter(text => /Thank you"|"an"/.test(text))).toHaveLength(2)
  expect(await afterItsEnd('written')).toEqual({ 'box/reply': 'Thank you', 'box/search': 'an' })
  all.push(keeper.keep('box/reply', null))
  await expect.poll(() => onDisk().join()).toContain('null')
  expect(await afterItsEnd('sent')).toEqual({ 'box/search': 'an' })

  opened.resolve()
  await Promise.all(all)
  expect(readdirSync(folder)).toHaveLength(2)
  expect(await start().list('')).toEqual({ 'box/home': SECRET, 'box/search': 'an' })
})

test('what the keyring opens late is written over by nobody, and comes back when its place is free', async () => {
  await start().keep('box/home', SECRET)
  const opened = new Deferred<void>()
  const found: unknown[] = []
  const openLate = async (data: Uint8Array) => {
    await opened.promise
    return vault.open(data)
  }
  const keeper = new DraftKeeper({
    folder,
    vault: { ...vault, open: openLate },
    redactor: new Redactor(),
    log: { warn: () => {} },
    onFound: (...each) => found.push(each),
  })
  expect(await keeper.list('')).toEqual({})
  await keeper.keep('box/home', 'Something new')
  expect(await start().list('')).toEqual({ 'box/home': 'Something new' })

  opened.resolve()
  await setImmediate()
  expect(found).toEqual([])
  await keeper.keep('box/home', null)
  expect(found).toEqual([['box/home', SECRET]])
  await keeper.keep('box/home', SECRET)
  await keeper.keep('box/home', null)
  expect(await start().list('')).toEqual({})
})

test('a seal that stayed closed is tried again when the keyring has been opened', async () => {
  await start().keep('box/home', SECRET)
  const found: unknown[] = []
  let isOpen = false
  const keeper = new DraftKeeper({
    folder,
    vault: {
      ...vault,
      open: data => (isOpen ? vault.open(data) : Promise.reject(new Error('It is locked.'))),
    },
    redactor: new Redactor(),
    log: { warn: () => {} },
    onFound: (...each) => found.push(each),
  })
  expect(await keeper.list('')).toEqual({})
  isOpen = true
  await keeper.unseal()
  expect(found).toEqual([['box/home', SECRET]])
})

test('a text that can’t be kept holds up no other, and is tried again once at a time', async () => {
  const seal = vi.fn(() => Promise.reject(new Error('The keyring is locked.')))
  const log = { warn: vi.fn() }
  const keeper = new DraftKeeper({ folder, vault: { ...vault, seal }, redactor: new Redactor(), log })
  await keeper.list('')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  for (const key of ['1', '2', '3']) {
    await keeper.keep('box/home', SECRET + key)
    await keeper.keep('box/reply', key)
    expect(onDisk()).toEqual([JSON.stringify({ place: 'box/reply', draft: key })])
  }
  seal.mockClear()
  vi.advanceTimersByTime(6_000)
  vi.useRealTimers()
  await keeper.settle()
  // The last one is of this question.
  expect(seal).toHaveBeenCalledTimes(2)
  expect(log.warn).toHaveBeenCalledTimes(1)
})
