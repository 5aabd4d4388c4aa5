import { execFileSync } from 'node:child_process'
import { symlink } from 'node:fs/promises'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, test, vi } from 'vitest'
import { lookWithGit } from './lookWithGit.ts'

vi.mock('node:fs/promises', { spy: true })
afterEach(() => vi.restoreAllMocks())

test('a look is up to date also where nothing can be linked to', async () => {
  vi.mocked(symlink).mockRejectedValue(new Error('Not on a network drive.'))
  const root = temporaryFolder()
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=Ana', '-c', 'user.email=ana@example.com', ...args], { cwd: root })
  git('init', '-q')
  for (const subject of ['One', 'Two']) {
    git('commit', '-q', '--allow-empty', '-m', subject)
    const { out } = await lookWithGit(root, ['log', '-1', '--format=%s'], async () => undefined)
    expect(out).toBe(`${subject}\n`)
  }
})
