import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { buildMain } from '../../../../scripts/buildMain.mjs'
import { timeBareBrowser } from '../../../../test/support/bareBrowser.ts'
import { median, type Report } from '../../../../test/support/benchmark.ts'
import { startDesktop } from '../../../../test/support/desktop.ts'
import { removeFolder } from '../../../../test/support/removeFolder.ts'

const ROUNDS = 7
const root = fileURLToPath(new URL('../../../..', import.meta.url))

/** What a window costs beside the browser alone, with an empty page in both. */
export default async function bench(report: Report): Promise<void> {
  mkdirSync(join(root, '.setup'), { recursive: true })
  const build = mkdtempSync(join(root, '.setup/window-'))
  const desktop = await startDesktop()
  const data = join(desktop.home, 'data')
  mkdirSync(data)
  try {
    await buildMain(fileURLToPath(new URL('../testing/timedWindow.ts', import.meta.url)), build)
    const own: number[] = []
    const bare: number[] = []
    const idle: number[] = []
    // The first round makes the profiles and doesn't count.
    for (let round = 0; round <= ROUNDS; round++) {
      const alone = await timeBareBrowser(join(desktop.home, 'bare'), desktop.env)
      const startedAt = Date.now()
      const args = [join(build, 'main.js'), data]
      const { stdout } = await promisify(execFile)(process.execPath, args, { env: desktop.env })
      if (round === 0) continue
      const seen = JSON.parse(stdout)
      bare.push(alone)
      own.push(seen.drawnAt - startedAt)
      idle.push(seen.idle)
    }
    const browser = median(bare)
    report({
      name: 'from start to a drawn window',
      value: `${median(own)} ms`,
      against: `${(median(own) / browser).toFixed(2)} times the bare browser's ${Math.round(browser)} ms; at most 1.3 times`,
    })
    report({
      name: 'idle with an open window',
      value: `${(median(idle) * 100).toFixed(2)} %`,
      against: 'at most 1 % of a core',
    })
  } finally {
    await desktop.stop()
    await removeFolder(build)
  }
}
