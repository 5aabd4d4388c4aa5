import { chmodSync, linkSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { temporaryFolder } from './testing/index.ts'
import { replaceFile } from './writeWhole.ts'

const rename = vi.hoisted(() => vi.fn())
vi.mock('./renameWhenFree.ts', async importOriginal => {
  const { renameWhenFree } = await importOriginal<typeof import('./renameWhenFree.ts')>()
  return { renameWhenFree: rename.mockImplementation(renameWhenFree) }
})

it('replaces a file that keeps its rights and its other names', async () => {
  const folder = temporaryFolder()
  const [file, twin] = [join(folder, 'file'), join(folder, 'twin')]
  writeFileSync(file, 'a long text')
  chmodSync(file, 0o751)
  await replaceFile(file, 'new')
  expect(statSync(file).mode & 0o777).toBe(0o751)
  linkSync(file, twin)
  await replaceFile(file, 'newer')
  expect([file, twin].map(path => readFileSync(path, 'utf8'))).toEqual(['newer', 'newer'])
  expect(readdirSync(folder)).toHaveLength(2)
})

it('writes into a file that is itself mounted, whose place no other can take', async () => {
  const folder = temporaryFolder()
  const file = join(folder, 'file')
  writeFileSync(file, 'a long text')
  rename.mockRejectedValueOnce(Object.assign(new Error('busy'), { code: 'EBUSY' }))
  await replaceFile(file, 'new')
  expect(readFileSync(file, 'utf8')).toBe('new')
  expect(readdirSync(folder)).toEqual(['file'])
})

it('leaves a file alone that somebody saves while its new text is made', async () => {
  const folder = temporaryFolder()
  const file = join(folder, 'file')
  writeFileSync(file, 'old')
  const replacing = replaceFile(file, 'new', async () => {
    writeFileSync(file, 'saved meanwhile')
    throw new Error('It has changed.')
  })
  await expect(replacing).rejects.toThrow('It has changed.')
  expect([readFileSync(file, 'utf8'), readdirSync(folder)]).toEqual(['saved meanwhile', ['file']])
})
