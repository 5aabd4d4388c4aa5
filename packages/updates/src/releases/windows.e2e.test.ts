import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, test } from 'vitest'
import { hasWine, startWindows } from '../../../../test/support/wine.ts'

test.skipIf(!hasWine)('the installer outlives Velmora on Windows, and is told to be silent', async () => {
  const windows = await startWindows()
  try {
    const program = await windows.runNode(fileURLToPath(new URL('../testing/onWindows.ts', import.meta.url)))
    expect(await program.ended).toBe('')
    const drive = join(windows.desktop.home, 'wine/drive_c')
    await expect
      .poll(() => readFileSync(join(drive, 'installed'), 'utf8'), { timeout: 60_000 })
      .toMatch(/S --force-run$/)
    expect(JSON.parse(readFileSync(join(drive, 'Velmora/updates/pending.json'), 'utf8'))).toMatchObject({
      from: '0.1.0',
      to: '0.2.0',
      installer: 'C:\\Velmora\\updates\\0.2.0\\Velmora-Setup-0.2.0.exe',
    })
  } finally {
    await windows.stop()
  }
})
