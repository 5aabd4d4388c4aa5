import { mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, it, vi } from 'vitest'
import { SqliteStore } from '../../../store/SqliteStore.ts'
import { GrantedPlaces } from './GrantedPlaces.ts'
import { guardPath } from './guardPath.ts'

afterEach(() => vi.restoreAllMocks())

const ALLOWED = 'allowed'

async function judge(path: unknown, directories: readonly string[]): Promise<string> {
  const result = await guardPath(path, { directories })
  return result.ok ? ALLOWED : result.error
}

it('goes by where a path really leads, also when nothing is there yet', async () => {
  const root = temporaryFolder()
  const granted = join(root, 'granted')
  mkdirSync(join(granted, 'deep'), { recursive: true })
  mkdirSync(join(root, 'private/deep'), { recursive: true })
  writeFileSync(join(granted, 'note.txt'), '')
  const links = {
    inside: 'note.txt',
    outside: '../private',
    // These lead to files that don't exist: writing to the link would create them.
    'new-inside': 'deep/../new.txt',
    'new-outside': join(root, 'private/new.txt'),
    'new-outside-2': 'new-outside',
    deeper: '../private/deep',
    'new-beside-deeper': 'deeper/../new.txt',
    circle: 'circle',
  }
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(granted, name))

  const leadsOut = 'resolves through a link to a location outside the folders this task may use.'
  const isOutside = 'is outside the folders this task may use.'
  const cases: Record<string, string> = {
    '.': ALLOWED,
    'note.txt': ALLOWED,
    'new/folder/new.txt': ALLOWED,
    inside: ALLOWED,
    'new-inside': ALLOWED,
    'outside/new.txt': leadsOut,
    'new-outside': leadsOut,
    'new-outside-2': leadsOut,
    'new-beside-deeper': leadsOut,
    circle: 'could not be resolved on disk.',
    'note.txt/x': 'could not be resolved on disk.',
    '../granted2': isOutside,
    'deep/../../private/new.txt': isOutside,
    '../granted\\new.txt': isOutside,
  }
  const expected = Object.entries(cases).map(([name, outcome]) => {
    const path = join(granted, name)
    return [name, outcome === ALLOWED ? ALLOWED : `Refused: "${path}" ${outcome}`]
  })
  const judged = Object.keys(cases).map(async name => [name, await judge(`${granted}/${name}`, [granted])])
  expect(await Promise.all(judged)).toEqual(expected)
})

it("refuses a link that leads from an allowed folder into Velmora's own data", async () => {
  const root = temporaryFolder()
  const ownData = { folder: join(root, 'data'), browserOutput: join(root, 'data/browser-output') }
  mkdirSync(ownData.browserOutput, { recursive: true })
  symlinkSync('data', join(root, 'photos'))
  const judged = (path: string) => guardPath(join(root, path), { directories: [root] }, { ownData })
  expect(await judged('photos/secrets.json')).toEqual({
    ok: false,
    error: "Refused: Velmora's own data folder (its keys and history) can't be shared with the operator.",
  })
  expect(await judged('photos/browser-output/page.pdf')).toMatchObject({ ok: true })
})

it('takes a link for what it was allowed for, and not for what it leads to later', async () => {
  const root = temporaryFolder()
  for (const folder of ['old', 'new', 'plain']) mkdirSync(join(root, folder))
  symlinkSync('old', join(root, 'link'))
  const store = await SqliteStore.open(':memory:')
  const judged = async (path: string, directories = ['plain', 'link']) => {
    const grants = { directories: directories.map(each => join(root, each)) }
    const result = await guardPath(join(root, path), grants, { places: new GrantedPlaces(store) })
    return result.ok ? ALLOWED : result.error.replaceAll(root, '~')
  }
  expect([await judged('link/a'), await judged('plain/a')]).toEqual([ALLOWED, ALLOWED])

  for (const name of ['link', 'plain']) {
    rmSync(join(root, name), { recursive: true })
    symlinkSync('new', join(root, name))
    expect(await judged(`${name}/a`)).toBe(
      `Refused: "~/${name}/a" leads elsewhere than when the user allowed it: to "~/new/a". Name that path if you need it.`,
    )
  }
  expect(await judged('new/a', ['plain', 'new'])).toBe(ALLOWED)
  expect(await judged('plain/a', ['plain', 'new'])).toBe(ALLOWED)
})

it('takes single files, links and missing folders for granted entries', async () => {
  const root = temporaryFolder()
  mkdirSync(join(root, 'real'))
  symlinkSync('real', join(root, 'link'))
  const file = join(root, 'link', 'new.txt')
  expect(await judge(file, [file])).toBe(ALLOWED)
  expect(await judge(`${file}2`, [file])).toContain('is outside')
  expect(await judge(join(root, 'none/a.txt'), [join(root, 'none')])).toBe(ALLOWED)
  expect(await judge(file, [])).toBe(
    'Refused: no directory is granted to this task, so no file may be touched.',
  )
  expect([await judge('  ', [root]), await judge(7, [root])]).toEqual(Array(2).fill('A path is required.'))
})

it('refuses what Windows would not take for a plain file', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const stream = 'Refused: alternate data streams ("name:stream") are not allowed.'
  const device = 'Refused: device paths (\\\\?\\, \\\\.\\) are not allowed.'
  const network =
    'Refused: network (UNC) paths are only allowed when a network directory is explicitly granted.'
  const cases: Record<string, string> = {
    'C:\\data\\a.txt': ALLOWED,
    'c:/DATA/console.log': ALLOWED,
    'C:\\data\\..\\Windows\\x.txt': 'Refused: "C:\\Windows\\x.txt" is outside the folders this task may use.',
    'report.txt:notes': stream,
    'C:\\data\\a.txt:zone': stream,
    'C:\\data\\nul.txt': 'Refused: "nul.txt" is a reserved device name.',
    'C:\\data\\COM1\\x': 'Refused: "COM1" is a reserved device name.',
    'C:\\data\\Aux .txt': 'Refused: "Aux .txt" is a reserved device name.',
    '//?/C:/data/a.txt': device,
    '\\\\.\\PhysicalDrive0': device,
    '\\\\server\\share\\a.txt': network,
  }
  const judged = Object.keys(cases).map(async path => [path, await judge(path, ['C:\\data'])])
  expect(Object.fromEntries(await Promise.all(judged))).toEqual(cases)
  expect(await judge('\\\\server\\share\\a.txt', [])).toBe(network)
  expect(await judge('\\\\Server\\share\\a.txt', ['\\\\server\\share'])).toBe(ALLOWED)
})
