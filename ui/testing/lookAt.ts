import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import type { AxeResults, RunOptions } from 'axe-core'
import type { Page } from 'playwright-core'
import { savePicture } from './browser.ts'

const checker = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8')

/** The dark scheme changes colours only. */
const SCHEMES: Readonly<Record<'light' | 'dark', RunOptions>> = {
  light: {},
  dark: { runOnly: { type: 'rule', values: ['color-contrast', 'link-in-text-block'] } },
}

/**
 * Looks at a page in each colour scheme. It returns what keeps people out who use a screen reader, a keyboard or
 * larger contrast, one line a fault, and saves pictures when they are asked for (`savePicture`).
 */
export async function lookAt(page: Page, name: string): Promise<readonly string[]> {
  // The driver brings the checker in, since the page's policy allows no script of another origin.
  if (!(await page.evaluate(() => 'axe' in window))) await page.evaluate(checker)
  const faults: string[] = []
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme })
    await page.evaluate(finishTransitions)
    await savePicture(page, `${name}-${colorScheme}`)
    const { violations }: AxeResults = await page.evaluate(
      options => Reflect.get(window, 'axe').run(options),
      SCHEMES[colorScheme],
    )
    for (const { id, help, nodes } of violations) {
      for (const { target, any } of nodes) {
        faults.push(
          `${name}, ${colorScheme}: ${id}: ${help} ${target.join(' ')} ${any[0]?.message ?? ''}`.trim(),
        )
      }
    }
  }
  return faults
}

/** What is still fading in has too little contrast, and what pulses never ends. */
function finishTransitions(): void {
  for (const animation of document.getAnimations()) {
    if (animation.effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY) animation.finish()
  }
}
