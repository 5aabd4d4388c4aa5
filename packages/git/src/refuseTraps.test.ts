import { readlink, realpath, stat } from 'node:fs/promises'
import { afterEach, expect, test, vi } from 'vitest'
import { prepareGit } from './prepareGit.ts'
import { settingsIn } from './settings.ts'
import { smallText } from './smallText.ts'

vi.mock('node:fs/promises', { spy: true })
vi.mock('./settings.ts', { spy: true })
vi.mock('./smallText.ts', { spy: true })
afterEach(() => vi.restoreAllMocks())

interface Packed {
  readonly texts?: Readonly<Record<string, string>>
  readonly links?: Readonly<Record<string, string>>
  readonly setting?: { readonly name: string; readonly value: string }
}

test.each<Packed>([
  { texts: { '.git': 'gitdir: \\\\server\\share' } },
  { texts: { '.git\\commondir': '//server/share\n' } },
  { texts: { '.git\\objects\\info\\alternates': '//server/share\n' } },
  { setting: { name: 'include.path', value: '//server/share' } },
  { setting: { name: 'core.worktree', value: '..\\docs' }, links: { docs: '\\\\server\\share' } },
])('nothing of a repository signs the user of Windows in elsewhere: %o', async packed => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const nameOf = (path: unknown) => String(path).replace('C:\\packed\\', '')
  const texts: Packed['texts'] = { '.git\\HEAD': 'ref: refs/heads/main', ...packed.texts }
  vi.mocked(smallText).mockImplementation(async file => texts[nameOf(file)])
  vi.mocked(settingsIn).mockImplementation(async file =>
    packed.setting && nameOf(file) === '.git\\config' ? [packed.setting] : [],
  )
  vi.mocked(readlink).mockImplementation(async path => {
    const target = packed.links?.[nameOf(path)]
    if (target === undefined) throw new Error('This is no link.')
    return target
  })
  const command = { file: 'C:\\none.exe', args: ['status'], cwd: 'C:\\packed', env: {} }
  expect(await prepareGit({ ...command, refusalOf: async () => undefined })).toMatchObject({
    ok: false,
    error: expect.stringContaining('on another computer'),
  })
  const seen = [stat, realpath].flatMap(look => vi.mocked(look).mock.calls.map(([path]) => String(path)))
  expect(seen.filter(path => path.includes('server'))).toEqual([])
})
