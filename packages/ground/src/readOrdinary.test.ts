import { execFileSync } from 'node:child_process'
import { closeSync, openSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { READ_AT_ONCE, readOrdinary } from './readOrdinary.ts'
import { temporaryFolder } from './testing/index.ts'

test.skipIf(process.platform === 'win32')('reads a file, and waits for no pipe', async () => {
  const folder = temporaryFolder()
  writeFileSync(join(folder, 'file'), 'text')
  execFileSync('mkfifo', [join(folder, 'pipe')])
  expect((await readOrdinary(join(folder, 'file'))).toString()).toBe('text')
  await expect(readOrdinary(join(folder, 'pipe'))).rejects.toThrow('is no ordinary file')
  // Else this program would stand still here.
  closeSync(openSync(join(folder, 'pipe'), READ_AT_ONCE))
})
