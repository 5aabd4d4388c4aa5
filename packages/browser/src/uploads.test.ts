import { mkdirSync, readdirSync, readFileSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { stageUploads } from './uploads.ts'

function disk() {
  const folder = temporaryFolder()
  const at = (...names: readonly string[]) => join(folder, ...names)
  for (const name of ['a', 'b', 'moved', 'staging']) mkdirSync(at(name))
  for (const name of ['a/note.txt', 'b/note.txt', 'moved/Cookies']) writeFileSync(at(name), name)
  writeFileSync(at('large'), '')
  truncateSync(at('large'), 100 * 1_024 * 1_024 + 1)
  // The browser's profile was moved, and a link leads there.
  symlinkSync(at('moved'), at('profile'))
  symlinkSync(at('moved/Cookies'), at('holiday.jpg'))
  return { at, stage: (...files: readonly string[]) => stageUploads(files, at('staging'), [at('profile')]) }
}

it('copies files of the same name side by side', async () => {
  const { at, stage } = disk()
  const staged = await stage(at('a/note.txt'), at('b/note.txt'))
  const copies = staged.ok ? staged.copies : []
  expect(copies.map(copy => readFileSync(copy, 'utf8'))).toEqual(['a/note.txt', 'b/note.txt'])
  expect(copies.map(copy => relative(at('staging'), copy).split('/').slice(1).join('/'))).toEqual([
    '0/note.txt',
    '1/note.txt',
  ])
})

const OWN_PROFILE = "Files from the operator browser's own profile cannot be uploaded."

it.each([
  ['profile/Cookies', OWN_PROFILE],
  ['holiday.jpg', OWN_PROFILE],
  ['moved/Cookies', OWN_PROFILE],
  ['missing', 'does not exist or cannot be read.'],
  ['a', 'is not a file.'],
  ['large', 'large is larger than 100 MB, the upload limit.'],
])('refuses %s and leaves no copy', async (name, message) => {
  const { at, stage } = disk()
  const staged = await stage(at('a/note.txt'), at(name))
  expect(staged.ok ? '' : staged.message).toContain(message)
  expect(readdirSync(at('staging'))).toEqual([])
  expect(await stage('note.txt')).toMatchObject({ message: '"note.txt" is not an absolute path.' })
})
