import { readlink, realpath, stat } from 'node:fs/promises'
import { afterEach, expect, it, vi } from 'vitest'
import { toolContext } from '../../../testing/toolContext.ts'
import { FilesProvider } from './FilesProvider.ts'

vi.mock('node:fs/promises', { spy: true })
afterEach(() => vi.restoreAllMocks())

it('follows no link that leads to the network of Windows, which would sign the user in there', async () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  const links: Readonly<Record<string, string>> = {
    'C:\\packed\\docs': '..\\other',
    'C:\\other': '\\\\server\\share',
  }
  vi.mocked(readlink).mockImplementation(async path => {
    const target = links[String(path)]
    if (target === undefined) throw new Error('This is no link.')
    return target
  })
  const files = new FilesProvider()
  const input = { path: 'C:\\packed\\docs\\a.txt' }
  const allowed = toolContext({ directories: ['C:\\packed'] })
  expect((await files.execute('files_read', input, allowed)).error).toContain('through a link')
  expect(await files.foresee('files_read', input, allowed)).toMatchObject({ possible: false })
  const undecided = toolContext({ directories: ['C:\\none'] })
  expect(await files.foresee('files_read', input, undecided)).toEqual({ possible: true })
  expect([vi.mocked(realpath).mock.calls, vi.mocked(stat).mock.calls]).toEqual([[], []])
  const linked = toolContext({ directories: ['C:\\other'] })
  await files.execute('files_read', { path: 'C:\\other\\a.txt' }, linked)
  expect(vi.mocked(realpath)).toHaveBeenCalled()
})
