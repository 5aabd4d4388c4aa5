import { chmodSync, chownSync, existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, test, vi } from 'vitest'
import { makeLinkFolder, removeLinkFolder } from './linkFolder.ts'

afterEach(() => vi.unstubAllEnvs())

test('what a program that was ended left behind goes, and never what its links lead to', async () => {
  const temporary = temporaryFolder()
  const refs = join(temporaryFolder(), 'refs')
  vi.stubEnv('TMPDIR', temporary)
  mkdirSync(refs)
  writeFileSync(join(refs, 'main'), '')
  const leave = (name: string, folder = join(temporary, name)) => {
    mkdirSync(join(folder, 'look'), { recursive: true, mode: 0o700 })
    symlinkSync(refs, join(folder, 'look/refs'))
  }
  // No system gives a process such a number.
  leave('velmora-git-2147483646-x')
  leave(`velmora-git-${process.ppid}-x`)
  const folder = await makeLinkFolder()
  const owners = readdirSync(temporary).map(name => name.split('-')[2])
  expect(owners.sort()).toEqual([`${process.ppid}`, `${process.pid}`].sort())
  symlinkSync(refs, join(folder, 'refs'))
  removeLinkFolder(folder)
  expect([existsSync(folder), readdirSync(refs)]).toEqual([false, ['main']])
})

test('what somebody else may have put there stays, and so does what it leads to', async () => {
  const temporary = temporaryFolder()
  vi.stubEnv('TMPDIR', temporary)
  const home = temporaryFolder()
  symlinkSync('none', join(home, 'link'))
  // No system gives a process such a number.
  symlinkSync(home, join(temporary, 'velmora-git-2147483646-link'))
  for (const [name, change] of Object.entries({
    open: (folder: string) => chmodSync(folder, 0o777),
    // Only root can give a folder away.
    others: (folder: string) => process.getuid?.() === 0 && chownSync(folder, 12_345, 12_345),
  })) {
    const folder = join(temporary, `velmora-git-2147483646-${name}`)
    mkdirSync(folder)
    if (change(folder) === false) chmodSync(folder, 0o777)
  }
  vi.resetModules()
  const { makeLinkFolder } = await import('./linkFolder.ts')
  await makeLinkFolder()
  expect(readdirSync(home)).toEqual(['link'])
  expect(readdirSync(temporary).filter(name => name.includes('2147483646'))).toHaveLength(3)
})
