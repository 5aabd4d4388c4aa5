import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test, vi } from 'vitest'
import { makeLinkFolder, removeLinkFolder } from './linkFolder.ts'

test('what a program that was ended left behind goes, and never what its links lead to', async () => {
  const temporary = temporaryFolder()
  const refs = join(temporaryFolder(), 'refs')
  vi.stubEnv('TMPDIR', temporary)
  mkdirSync(refs)
  writeFileSync(join(refs, 'main'), '')
  const leave = (name: string) => {
    mkdirSync(join(temporary, name, 'look'), { recursive: true })
    symlinkSync(refs, join(temporary, name, 'look/refs'))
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
