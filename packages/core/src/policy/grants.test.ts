import { expect, it } from 'vitest'
import { intersectGrants, targetsOutsideGrants } from './grants.ts'
import type { Grants } from './rules.ts'

const parent: Grants = {
  tools: ['files_*', 'wait'],
  apps: ['note*'],
  directories: ['/a'],
  domains: ['*.example', 'shop.test'],
  scope: 'strict',
}
const child: Grants = {
  tools: ['files_read', '*'],
  apps: ['notepad.exe', 'calc'],
  directories: ['/a/b', '/', '/c'],
  domains: ['*'],
  scope: 'open',
}

it('keeps the narrower side of each pair, the child first', () => {
  expect(intersectGrants(parent, child)).toEqual({
    tools: ['files_read', 'files_*', 'wait'],
    apps: ['notepad.exe'],
    directories: ['/a/b', '/a'],
    domains: ['*.example', 'shop.test'],
    scope: 'strict',
  })
})

it('compares domains without regard to case', () => {
  const shared = intersectGrants(
    { ...parent, domains: ['*.Shop.test'] },
    { ...child, domains: ['*.eu.shop.test'] },
  )
  expect(shared.domains).toEqual(['*.eu.shop.test'])
})

it('narrows only the tools under an open parent', () => {
  const tools = ['files_read', 'files_*', 'wait']
  expect(intersectGrants({ ...parent, scope: 'open' }, child)).toEqual({ ...child, tools })
})

it('finds the targets that grants do not cover', () => {
  const inside = [
    { kind: 'app', value: 'Notepad.exe' },
    { kind: 'url', value: 'https://a.example/x' },
    { kind: 'command', value: 'rm' },
    { kind: 'path', value: '/M\xFCller/x' },
  ] as const
  const outside = [
    { kind: 'path', value: 'a/b' },
    { kind: 'domain', value: 'example' },
    { kind: 'url', value: 'https://' },
  ] as const
  // As a Mac writes the name.
  const grants = { ...parent, directories: ['/a', '/Mu\u0308ller'] }
  expect(targetsOutsideGrants([...inside, ...outside], grants)).toEqual(outside)
})
