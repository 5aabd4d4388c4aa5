import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults } from 'axe-core'
import type { Page } from 'playwright-core'

const source = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** What keeps people out who use a screen reader, a keyboard or larger contrast: one line a fault. */
export async function accessibilityFaults(page: Page): Promise<readonly string[]> {
  // The driver brings the checker in, since the page's policy allows no script of another origin.
  await page.evaluate(source)
  const results: AxeResults = await page.evaluate(() => Reflect.get(window, 'axe').run())
  return results.violations.flatMap(({ id, help, nodes }) =>
    nodes.map(node => `${id}: ${help} ${node.target.join(' ')} ${node.any[0]?.message ?? ''}`.trim()),
  )
}
