import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { PathSearch, type Wanted } from './PathSearch.ts'

const home = mkdtempSync(join(tmpdir(), 'velmora-search-'))

beforeAll(() => {
  vi.stubEnv('HOME', home)
  mkdirSync(join(home, 'Work'))
  for (const name of ['b10.exe', 'B9.EXE', 'notes.txt', '.hidden.exe']) writeFileSync(join(home, name), '')
  symlinkSync(join(home, 'Work'), join(home, 'Also work'))
  symlinkSync(join(home, 'nowhere'), join(home, 'Broken'))
})
afterAll(() => rmSync(home, { recursive: true }))

async function begin(wanted: Wanted): Promise<PathSearch> {
  const search = new PathSearch(wanted)
  await search.open('~')
  return search
}
const names = ({ entries }: PathSearch): string[] => entries.map(entry => entry.name)

test('only files of the wanted kind can be chosen', async () => {
  const search = await begin({ kind: 'file', filter: { name: 'Programs', extensions: ['exe'] } })
  expect(names(search)).toEqual(['Also work', 'Work', 'B9.EXE', 'b10.exe'])
  expect(await search.open('notes.txt')).toBeNull()
  expect(search.problem).toBe('This file cannot be chosen here.')
  expect(await search.open(join(home, 'missing'))).toBeNull()
  expect(search).toMatchObject({
    folder: home,
    problem: 'There is nothing at this path.',
    failed: join(home, 'missing'),
  })
  expect(await search.open('~/Work/../b10.exe')).toBe(join(home, 'b10.exe'))
})

test('a folder is made where the user is, and entered', async () => {
  const search = await begin({ kind: 'folder', mayCreate: true })
  expect(names(search)).toEqual(['Also work', 'Work'])
  for (const name of ['a/b', '..', ' ', '../x']) {
    await search.createFolder(name)
    expect(search.problem).toBe('A folder needs a name without slashes.')
  }
  await search.createFolder('Work')
  expect(search.problem).toBe('There is already something with this name.')
  await search.createFolder('New one')
  expect(search).toMatchObject({ folder: join(home, 'New one'), problem: '', entries: [] })
})
