import type { Page } from 'playwright-core'
import type { FileEntry, ItemKind } from '../../src/shared/bridge/index.ts'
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

const entry = (path: string, kind: ItemKind): FileEntry => ({
  path,
  kind,
  name: path.slice(path.lastIndexOf('/') + 1),
  size: null,
})
const MANY = Array.from({ length: 100_000 }, (_, at) => entry(`many/file${at}.ts`, 'file'))
const TURNS = 150

/** What a key costs in a long file, alone and beside a command that prints without end, and what very many files do. */
export default async function bench(report: Report): Promise<void> {
  process.env.NODE_ENV = 'production'
  const pages = await buildPages()
  const browser = await launchBrowser()
  const { page } = await preparePage(browser, pages, { realClock: true })
  const { answers } = new CodeProject(
    { 'long.ts': FILE },
    {
      list: ({ dir }) => (dir === 'many' ? MANY : [entry('many', 'dir'), entry('long.ts', 'file')]),
      // As short a version as the service gives.
      read: ({ path, known }) => ({
        ...{ path, binary: false, tooLarge: false, size: FILE.length, mtime: 1, version: '1' },
        content: known === 1 ? null : FILE,
      }),
    },
  )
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

  const tree = page.locator('.tree')
  await tree.getByRole('button', { name: 'many', exact: true }).click()
  await tree.getByRole('button', { name: 'file0.ts', exact: true }).waitFor()
  const scrolling = await load(scripts, () => tree.evaluate(scroll, TURNS))
  say(`scripts for a turn of the wheel over ${MANY.length} files`, scrolling / TURNS)
  await browser.close()
}

/** How long the page's scripts run meanwhile. */
async function load(scripts: () => Promise<number>, work: () => Promise<void>): Promise<number> {
  const before = await scripts()
  await work()
  return (await scripts()) - before
}

/** A turn a frame. */
async function scroll(list: Element, turns: number): Promise<void> {
  for (let turn = 0; turn < turns; turn++) {
    list.scrollBy(0, 120)
    await new Promise(done => requestAnimationFrame(done))
  }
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
