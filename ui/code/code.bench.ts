import type { Page } from 'playwright-core'
import type { Report } from '../../test/support/benchmark.ts'
import { openApp, type TestApp } from '../testing/app.ts'
import { launchBrowser, preparePage } from '../testing/browser.ts'
import { CodeProject } from '../testing/codeProject.ts'
import { buildPages } from '../testing/pages.ts'
import { scriptClock } from '../testing/scriptClock.ts'

const LINES = 10_000
const KEYS = 150
/** As much and as often as the service sends of a command that never pauses. */
const OUTPUT_EVERY_MS = 40
const OUTPUT = Array.from(
  { length: 4000 },
  (_, line) => `\x1b[32m✓\x1b[0m test/file${line}.test.ts \x1b[2m(${line} tests)\x1b[0m\n`,
).join('')

const FILE = Array.from(
  { length: LINES / 5 },
  (_, part) => `export function part${part}(count: number): number {
  const price = compute(count, 'text') // one of many
  return count > 3 ? price * ${part} : price
}
`,
).join('\n')

/** What a key costs in a long file, alone and beside a command that prints without end. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  const { page } = await preparePage(browser, pages, { realClock: true })
  const { answers } = new CodeProject({ 'long.ts': FILE })
  const app = await openApp(page, { route: { view: 'code' }, answers })
  const say = (name: string, ms: number) =>
    report({ name, value: `${ms.toFixed(1)} ms`, against: 'at most 8 ms' })

  const scripts = await scriptClock(page)
  await page.locator('.tree').getByRole('button', { name: 'long.ts', exact: true }).click()
  await page.locator('.cm-line').nth(3).click()
  // The first reading of the file's grammar goes on in the background.
  await page.waitForTimeout(3000)
  say(`scripts for a key in a file of ${LINES} lines`, (await load(scripts, () => type(page))) / KEYS)

  await page.getByRole('button', { name: 'Terminal' }).click()
  await page.locator('.cm-line').nth(3).click()
  const pieces = await printWithoutEnd(app)
  const before = await pieces()
  const output = await load(scripts, () => page.waitForTimeout(3000))
  const piece = output / ((await pieces()) - before)
  say('scripts for a piece of endless output in the terminal', piece)
  const start = await pieces()
  const both = await load(scripts, () => type(page))
  say('scripts for a key beside it', (both - piece * ((await pieces()) - start)) / KEYS)
  await browser.close()
}

/** How long the page's scripts run meanwhile. */
async function load(scripts: () => Promise<number>, work: () => Promise<void>): Promise<number> {
  const before = await scripts()
  await work()
  return (await scripts()) - before
}

async function type(page: Page): Promise<void> {
  for (let key = 0; key < KEYS; key++) {
    await page.keyboard.press('x')
    await page.waitForTimeout(20)
  }
}

/** Gives a way to ask how many pieces have come. */
async function printWithoutEnd({ page, send }: TestApp): Promise<() => Promise<number>> {
  await send({
    type: 'code.run',
    event: { runId: 'r1', t: 'start', command: 'yes', label: 'yes', cwd: '/' },
  })
  await page.evaluate(
    ([data, every]) => {
      const detail = { type: 'code.run', event: { runId: 'r1', t: 'data', data } }
      let pieces = 0
      setInterval(() => {
        pieces += 1
        document.body.dataset.pieces = String(pieces)
        window.dispatchEvent(new CustomEvent('main-process', { detail }))
      }, every)
    },
    [OUTPUT, OUTPUT_EVERY_MS] as const,
  )
  return () => page.evaluate(() => Number(document.body.dataset.pieces ?? 0))
}
