import { mkdirSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createDefaultOperatorAgent, SqliteStore } from '@velmora/core'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, test } from 'vitest'
import { changeOperatorGrants, operatorAgent, operatorView } from './operator.ts'

let store: SqliteStore
let home: string
let userData: string
const change = (kind: string, op: string, value: unknown) =>
  changeOperatorGrants(store, { kind, op, value }, userData).grants

beforeEach(async () => {
  store = await SqliteStore.open(':memory:')
  store.upsertAgent(createDefaultOperatorAgent(new Date().toISOString()))
  home = temporaryFolder()
  userData = join(home, 'data', 'velmora')
  for (const dir of [userData, join(home, 'Documents')]) mkdirSync(dir, { recursive: true })
})

test('entries are added once, in their comparable form, and removed exactly', () => {
  const notepad = process.platform === 'win32' ? 'notepad.exe' : 'notepad'
  expect(change('apps', 'add', ' Notepad ').apps).toEqual([notepad])
  expect(change('apps', 'add', notepad).apps).toEqual([notepad])
  expect(change('directories', 'add', join(home, 'Documents', '.', '/')).directories).toEqual([
    join(home, 'Documents'),
  ])
  expect(change('domains', 'add', 'https://Shop.Example.com/cart?x=1').domains).toEqual(['shop.example.com'])
  expect(change('domains', 'add', '*.example.com').domains).toHaveLength(2)
  expect(change('domains', 'add', 'localhost').domains).toHaveLength(3)
  expect(change('domains', 'add', '10.0.0.1').domains).toHaveLength(4)
  expect(() => change('apps', 'remove', notepad.toUpperCase())).toThrow(
    'That entry is no longer in the list.',
  )
  expect(change('apps', 'remove', notepad).apps).toEqual([])
  expect(operatorView(store).grants.domains).toHaveLength(4)
})

test('every permission can be taken back, whatever its path looks like', () => {
  const operator = operatorAgent(store)
  const directories = ['/home/you/Letters ', `/home/you/${'deep/'.repeat(250)}`]
  store.upsertAgent({ ...operator, grants: { ...operator.grants, directories } })
  for (const path of directories) change('directories', 'remove', path)
  expect(operatorView(store).grants.directories).toEqual([])
})

test.each([
  ['apps', '../notepad', /^Enter the program file name/],
  ['apps', 'note*', /^Enter the program file name/],
  ['domains', '*.localhost', /^Enter a site such as/],
  ['domains', '*.10.0.0.1', /^Enter a site such as/],
  ['domains', '*', /^Enter a site such as/],
  ['domains', 'intranet', /^Enter a site such as/],
  ['directories', 'Documents', /^Choose a full folder path/],
  ['directories', '/', /^Choose a specific folder/],
  ['directories', join(tmpdir(), 'no', 'such', 'folder'), 'That folder does not exist.'],
  ['keys', 'x', 'Kind must be one of: apps, directories, domains.'],
])('%s: %s is refused', (kind, value, message) => {
  expect(() => change(kind, 'add', value)).toThrow(message)
})

test('no way leads to Velmora’s own data: not the folder, not one around it or in it, not a link', () => {
  mkdirSync(join(userData, 'logs'))
  symlinkSync(userData, join(home, 'link'), 'junction')
  symlinkSync(join(home, 'data'), join(home, 'outer'), 'junction')
  for (const folder of [userData, join(userData, 'logs'), home, join(home, 'link'), join(home, 'outer')])
    expect(() => change('directories', 'add', folder)).toThrow("Velmora's own data folder")
  expect(operatorView(store).grants.directories).toEqual([])
})
