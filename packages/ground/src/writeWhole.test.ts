import {
  chmodSync,
  linkSync,
  lstatSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { temporaryFolder } from './testing/index.ts'
import { replaceFile } from './writeWhole.ts'

it('replaces a file that keeps its links and its rights', async () => {
  const folder = temporaryFolder()
  const [file, twin, link] = ['file', 'twin', 'link'].map(name => join(folder, name)) as [
    string,
    string,
    string,
  ]
  writeFileSync(file, 'a long text')
  chmodSync(file, 0o751)
  symlinkSync('file', link)
  await replaceFile(link, 'new')
  expect(lstatSync(link).isSymbolicLink()).toBe(true)
  expect(statSync(file).mode & 0o777).toBe(0o751)
  linkSync(file, twin)
  await replaceFile(file, 'newer')
  expect([file, twin, link].map(path => readFileSync(path, 'utf8'))).toEqual(['newer', 'newer', 'newer'])
  expect(readdirSync(folder)).toHaveLength(3)
})
