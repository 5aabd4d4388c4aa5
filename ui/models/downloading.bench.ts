import { AiService } from '@velmora/models'
import type { AiStatus } from '../../src/shared/bridge/index.ts'
import type { Report } from '../../test/support/benchmark.ts'
import { openApp } from '../testing/app.ts'
import { launchBrowser, preparePage } from '../testing/browser.ts'
import { sampleDownload } from '../testing/models.ts'
import { buildPages } from '../testing/pages.ts'
import { scriptClock } from '../testing/scriptClock.ts'

const EVENTS = 60
/** A status comes at most five times a second. */
const EVERY_MS = 200

/** What the Models page takes for each step of a download, with the whole catalogue on it. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  const { page } = await preparePage(browser, pages, { realClock: true })
  const idle = wholeCatalog()
  const app = await openApp(page, { answers: { getAiStatus: () => idle } })
  await app.go({ view: 'models' })
  await page.waitForTimeout(1_000)

  const scripts = await scriptClock(page)
  const costs: number[] = []
  for (let step = 0; step < EVENTS; step++) {
    const before = await scripts()
    const download = sampleDownload({ bytes: step * 50_000_000, speed: 50_000_000 })
    await app.send({ type: 'ai.status', status: { ...structuredClone(idle), tasks: [download] } })
    await page.waitForTimeout(EVERY_MS)
    costs.push((await scripts()) - before)
  }
  report({
    name: `scripts for each status while a download runs, the slowest of ${EVENTS}`,
    value: `${Math.max(...costs).toFixed(1)} ms`,
    against: 'at most 8 ms',
  })
  await browser.close()
}

function wholeCatalog(): AiStatus {
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  const settings = { getSetting: () => undefined, setSetting: () => {} }
  return new AiService({ dir: '/', settings, log, appVersion: '1', autoBuiltIn: false }).status()
}
