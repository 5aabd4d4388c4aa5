import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { until } from '@velmora/ground'
import { beforeEach, expect, test, vi } from 'vitest'
import { openCode } from '../testing/openCode.ts'

// The user's own start-up files would take their time.
beforeEach(() => {
  vi.stubEnv('SHELL', '/bin/sh')
  return () => vi.unstubAllEnvs()
})

/** A project whose plug-in works on each saved file. */
async function openWith(command: string) {
  const opened = await openCode({ 'a.txt': 'one\n' })
  const folder = join(opened.home, 'plugin')
  mkdirSync(folder)
  const manifest = { id: 'hook', commands: [{ id: 'format', title: 'Format', command }], onSave: 'format' }
  writeFileSync(join(folder, 'velmora-plugin.json'), JSON.stringify(manifest))
  opened.picks.push(folder)
  await opened.code('addPlugin')
  const asked = await opened.code('setPlugin', { id: 'user-hook', enabled: true })
  if ('digest' in asked)
    await opened.code('setPlugin', { id: 'user-hook', enabled: true, read: asked.digest })
  const save = async (content: string, replaces: string) => {
    const saved = await opened.code('write', { path: 'a.txt', content, replaces })
    return 'present' in saved ? undefined : saved.version
  }
  const ended = (count: number) =>
    until(() => opened.runs.filter(({ t }) => t === 'exit').length === count, 20_000)
  const { version } = await opened.code('read', { path: 'a.txt' })
  return { ...opened, save, ended, version }
}

/** Ends each line as some languages do. */
const FORMAT = `text=$(cat {file}); sleep 0.3; echo "$text" | sed 's/;*$/;/' > {file}`

test('a formatter that was given an older text changes nothing', async () => {
  const { save, ended, read, version } = await openWith(FORMAT)
  const first = await save('one\ntwo\n', version)
  await save('one\ntwo\nthree\n', first ?? '')
  await ended(2)
  expect(read('a.txt')).toBe('one;\ntwo;\nthree;\n')
})

test('nobody sees a file that its formatter has emptied to write it anew', async () => {
  const { save, ended, code, runs, version } = await openWith(
    `text=$(cat {file}); echo > {file}; echo empty; sleep 0.5; echo "$text;" > {file}`,
  )
  await save('two\n', version)
  await until(() => runs.some(({ t }) => t === 'data'), 20_000)
  expect(await code('read', { path: 'a.txt' })).toMatchObject({ content: 'two\n' })
  await ended(1)
  expect(await code('read', { path: 'a.txt' })).toMatchObject({ content: 'two;\n' })
})

test('nor does a formatter in a new file of a project that was opened by a link', async () => {
  const slowAtFirst = 'text=$(cat {file}); echo read; [ "$text" = two ] && sleep 1; echo "$text" > {file}'
  const { home, root, picks, runs, code, ended, read } = await openWith(slowAtFirst)
  symlinkSync(root, join(home, 'link'))
  picks.push(join(home, 'link'))
  await code('openFolder')
  await code('write', { path: 'new.txt', content: 'two\n' })
  await until(() => runs.some(({ t }) => t === 'data'), 20_000)
  await code('write', { path: 'new.txt', content: 'three\n' })
  await ended(2)
  expect(read('new.txt')).toBe('three\n')
})

test('what a formatter made of a saved text is replaced without a question, and what others wrote is not', async () => {
  const { save, ended, code, root, version } = await openWith(FORMAT)
  const first = (await save('one\ntwo\n', version)) ?? ''
  const formatted = { content: 'one;\ntwo;\n', version: first }
  await vi.waitFor(async () => expect(await code('read', { path: 'a.txt' })).toMatchObject(formatted), 20_000)
  const second = (await save('one\ntwo\nthree\n', first)) ?? ''
  await ended(2)
  writeFileSync(join(root, 'a.txt'), 'from git\n')
  expect(await save('one\n', second)).toBeUndefined()
})

test('what others write while a formatter works is not taken for its result', async () => {
  const { save, ended, read, root, version } = await openWith(`sleep 0.5; sed -i 's/$/;/' {file}`)
  const saved = (await save('one\ntwo\n', version)) ?? ''
  writeFileSync(join(root, 'a.txt'), 'one\nothers\n')
  await ended(1)
  expect(read('a.txt')).toBe('one;\nothers;\n')
  expect(await save('one\ntwo\nthree\n', saved)).toBeUndefined()
})

test('a formatted file is still known by its new name', async () => {
  const { save, code, version } = await openWith(FORMAT)
  const saved = (await save('two\n', version)) ?? ''
  await expect.poll(() => code('read', { path: 'a.txt' })).toMatchObject({ content: 'two;\n' })
  await code('rename', { from: 'a.txt', to: 'b.txt' })
  const answer = await code('write', { path: 'b.txt', content: 'three\n', replaces: saved })
  expect(answer).not.toHaveProperty('present')
})

test('a file that is deleted stays so, whatever works on it', async () => {
  const { save, code, version } = await openWith(FORMAT)
  await save('two\n', version)
  await code('remove', { path: 'a.txt' })
  expect(await code('list', { dir: '' })).toEqual([])
})

test('a formatter of the whole project drops no other file either', async () => {
  const { save, ended, read, code, version } = await openWith(
    'b=$(cat b.txt); sleep 0.5; echo "$b" > b.txt; touch done',
  )
  await code('create', { path: 'b.txt', kind: 'file' })
  await save('two\n', version)
  await code('write', { path: 'b.txt', content: 'mine\n' })
  await ended(2)
  expect(read('b.txt')).toBe('mine\n')
})

test('a text that has grown long is still known', async () => {
  const { save, version } = await openWith('true')
  const long = await save('x\n'.repeat(1_500_000), version)
  expect(await save('short\n', long ?? '')).toBeDefined()
})

test('a command that takes long holds up nobody', async () => {
  const { save, ended, read, version } = await openWith('sleep 60')
  const first = await save('two\n', version)
  await save('three\n', first ?? '')
  await ended(1)
  expect(read('a.txt')).toBe('three\n')
})
