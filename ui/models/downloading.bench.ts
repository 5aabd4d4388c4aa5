import { AiService } from '@velmora/models'
import type { AiStatus } from '../../src/shared/bridge/index.ts'
import { median, type Report } from '../../test/support/benchmark.ts'
import { openApp } from '../testing/app.ts'
import { launchBrowser, preparePage } from '../testing/browser.ts'
import { sampleDownload } from '../testing/models.ts'
import { buildPages } from '../testing/pages.ts'
import { scriptClock } from '../testing/scriptClock.ts'

const EVENTS = 60
/** Until the browser has compiled what runs for each. */
const WARM_UP = 10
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
  for (let step = 0; costs.length < WARM_UP + EVENTS; step++) {
    const download = sampleDownload({ bytes: step * 50_000_000, speed: 50_000_000 })
    const status = { ...idle, tasks: [download] }
    const polls = app.bridge.callsOf('getPerf').length
    const before = await scripts()
    // As a text, which is how the window gets it too; the driver's own way takes longer than the page.
    await page.evaluate(
      event => window.dispatchEvent(new CustomEvent('main-process', { detail: JSON.parse(event) })),
      JSON.stringify({ type: 'ai.status', status }),
    )
    await page.waitForTimeout(EVERY_MS)
    const cost = (await scripts()) - before
    // Every two seconds the page also draws the computer's load.
    if (app.bridge.callsOf('getPerf').length === polls) costs.push(cost)
  }
  const counted = costs.slice(WARM_UP)
  const line = { name: 'scripts for each status while a download runs', against: 'at most 8 ms' }
  report({ ...line, value: `${median(counted).toFixed(1)} ms` })
  report({ ...line, name: `the slowest of ${EVENTS}`, value: `${Math.max(...counted).toFixed(1)} ms` })
  await browser.close()
}

function wholeCatalog(): AiStatus {
  const log = { info: () => {}, warn: () => {}, error: () => {} }
  const settings = { getSetting: () => undefined, setSetting: () => {} }
  return new AiService({ dir: '/', settings, log, appVersion: '1', autoBuiltIn: false }).status()
}
