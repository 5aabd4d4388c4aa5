import { chmodSync, linkSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { temporaryFolder } from './testing/index.ts'
import { replaceFile } from './writeWhole.ts'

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
