import { afterEach, expect, it, vi } from 'vitest'
import type { TargetKind } from '../types/action.ts'
import {
  canonicalUrl,
  globCovers,
  hostOf,
  isPathWithin,
  matchDomain,
  matchGlob,
  matchTarget,
  normalisePath,
} from './targets.ts'

const platform = (value: NodeJS.Platform) => vi.spyOn(process, 'platform', 'get').mockReturnValue(value)
afterEach(() => vi.restoreAllMocks())

it('matches globs over the whole value, without regard to case', () => {
  const cases: [string, string, boolean][] = [
    ['Notepad.exe', 'note*', true],
    ['Notepad.exe', 'pad', false],
    ['a/b\nc', 'A*C', true],
    ['abc', 'a?', false],
    ['abcbd', 'a*b?', true],
    ['', '*', true],
    ['a.b', 'a?b*', true],
    ['ΕΚΘΕΣΗ.doc', 'ΕΚΘΕΣ*', true],
  ]
  for (const [value, pattern, matches] of cases) expect(matchGlob(value, pattern), pattern).toBe(matches)
  expect(matchGlob('a'.repeat(10_000), `${'*a'.repeat(20)}b`)).toBe(false)
  expect([globCovers('files_*', 'files_*'), globCovers('file?', 'file*')]).toEqual([true, false])
})

it('compares Windows paths without regard to case and kind of separator', () => {
  platform('win32')
  expect(normalisePath('C:\\Work\\\\')).toBe('c:\\work')
  expect(normalisePath('C:\\')).toBe('c:\\')
  expect(isPathWithin('C:\\Work\\a.txt', 'c:/work')).toBe(true)
  expect(isPathWithin('C:\\Work2', 'C:\\Work')).toBe(false)
  expect(isPathWithin('notes\\a.txt', 'C:\\')).toBe(false)
  expect(isPathWithin('C:\\Work\\..\\Windows', 'C:\\Work')).toBe(false)
})

it('knows hosts, however the address is written', () => {
  expect(hostOf(' Shop.Example./cart ')).toBe('shop.example')
  expect(hostOf('localhost:3000/a')).toBe('localhost')
  expect(hostOf('https://bücher.example')).toBe('xn--bcher-kva.example')
  expect([hostOf(''), hostOf('https://')]).toEqual([undefined, undefined])
  for (const address of [
    'https:/evil.example/a',
    'http:evil.example',
    'https:\\\\evil.example',
    'https:\t//evil.example',
  ])
    expect(hostOf(address), address).toBe(new URL(address).hostname)
  expect(canonicalUrl('HTTPS://User:pw@Shop.Example:8443/A?b#c')).toBe('https://shop.example:8443/A?b#c')
  expect(canonicalUrl('HTTPS://Shop.Example:443/A')).toBe('https://shop.example/A')
})

it('lets a "*." pattern cover only what lies below the domain', () => {
  const cases: [string, string, boolean][] = [
    ['Shop.Example.', 'shop.example', true],
    ['a.b.example', '*.example', true],
    ['example', '*.example', false],
    ['badexample', '*.example', false],
    ['xn--bcher-kva.example', 'Bücher.example', true],
    ['anything', '*', true],
  ]
  for (const [host, pattern, matches] of cases) expect(matchDomain(host, pattern), pattern).toBe(matches)
})

it('matches what an action touches with the patterns of rules', () => {
  const cases: [NodeJS.Platform, TargetKind, string, TargetKind, string, boolean][] = [
    ['linux', 'path', '/papers/a.PDF', 'path', '*.pdf', true],
    ['linux', 'path', '/papers', 'path', '/papers/**', true],
    ['linux', 'path', '/etc/passwd', 'path', '/**', true],
    ['win32', 'path', 'C:\\Windows', 'path', 'C:\\**', true],
    ['win32', 'path', 'D:\\a', 'path', 'C:\\**', false],
    ['linux', 'url', 'https://a.shop.example/x', 'domain', '*.shop.example', true],
    ['linux', 'url', 'https://shop.example/x', 'url', 'shop.example', true],
    ['linux', 'url', 'https://Shop.example/Cart/1', 'url', 'https://shop.example/cart*', true],
    ['linux', 'url', 'http://shop.example/cart', 'url', 'https://shop.example/*', false],
    ['linux', 'command', 'git push', 'command', 'git *', true],
    ['linux', 'text', 'git push', 'command', 'git *', false],
  ]
  for (const [system, kind, value, patternKind, pattern, matches] of cases) {
    platform(system)
    expect(matchTarget({ kind, value }, { kind: patternKind, pattern }), `${value} ${pattern}`).toBe(matches)
  }
})
