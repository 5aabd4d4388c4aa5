import { expect, it } from 'vitest'
import { withTargets } from './extendGrants.ts'

it('adds approved targets once, and never a value that would work as a wildcard', () => {
  const lists = { apps: ['notepad.exe'], directories: [], domains: [] }
  const targets = [
    { kind: 'app', value: 'Notepad.exe' },
    { kind: 'app', value: 'C:\\*' },
    { kind: 'path', value: '/home/me/what?.txt' },
    { kind: 'url', value: 'https://news.example/a?b=*' },
    { kind: 'url', value: 'https://*/x' },
    { kind: 'domain', value: '*.com' },
    { kind: 'command', value: 'ls' },
  ] as const
  expect(withTargets(lists, targets)).toEqual({
    apps: ['notepad.exe'],
    directories: ['/home/me/what?.txt'],
    domains: ['news.example'],
  })
})
