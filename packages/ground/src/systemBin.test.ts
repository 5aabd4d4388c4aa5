import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { hasBin, moveToBin } from './systemBin.ts'
import { temporaryFolder } from './testing/index.ts'

it.skipIf(process.platform !== 'linux')(
  'says what the bin takes, and what it says is so: at home, on another drive, and without a home',
  async () => {
    const home = temporaryFolder()
    vi.stubEnv('HOME', home)
    vi.stubEnv('XDG_DATA_HOME', undefined)
    onTestFinished(() => void vi.unstubAllEnvs())
    const folder = join(home, 'letters')
    mkdirSync(folder)
    writeFileSync(join(folder, 'a*.txt'), 'a')
    expect(await hasBin(folder)).toBe(true)
    await moveToBin(folder)
    expect(existsSync(folder)).toBe(false)
    const bin = join(home, '.local/share/Trash/files')
    const [taken = ''] = readdirSync(bin)
    // It would only be moved to where it is.
    expect(await hasBin(join(bin, taken))).toBe(false)

    const other = '/dev/shm'
    if (existsSync(other) && statSync(other).dev !== statSync(home).dev) {
      const file = join(mkdtempSync(join(other, 'velmora-')), 'b.txt')
      onTestFinished(() => rmSync(join(file, '..'), { recursive: true }))
      writeFileSync(file, 'b')
      const isTaken = await moveToBin(file).then(
        () => true,
        () => false,
      )
      expect(existsSync(file)).toBe(!isTaken)
    }
    vi.stubEnv('HOME', '/nowhere')
    expect(await hasBin(join(home, 'c.txt'))).toBe(false)
  },
)
