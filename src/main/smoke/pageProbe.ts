import { pause } from '@velmora/ground'
import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { Route } from '../../shared/route.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'

/**
 * Runs a function in the page of the window and gives what it answers. It travels as text, so it may use nothing but
 * the bridge, the given values and what every page has.
 */
export async function probePage<Given, Answer>(
  { page }: AppWindow,
  probe: (velmora: VelmoraBridge, given: Given) => Promise<Answer>,
  given: Given,
): Promise<Answer> {
  return (await page.run(`(${probe})(velmora, ${JSON.stringify(given)})`)) as Answer
}

/** Whether the view came to show what the script looks for. */
export async function viewShows(
  desktop: Pick<DesktopApp, 'navigate'>,
  { page }: AppWindow,
  view: Route['view'],
  marker: string,
): Promise<boolean> {
  desktop.navigate({ view })
  return comesTrue(async () => (await page.run(marker)) === true)
}

/** A busy computer takes many times longer than others to draw a page. */
const PATIENCE_MS = 30_000
const LOOK_EVERY_MS = 150

/** Looks again and again until there is what is looked for; false when it doesn't come. */
export async function comesTrue(look: () => Promise<boolean>): Promise<boolean> {
  const deadline = Date.now() + PATIENCE_MS
  while (!(await look())) {
    if (Date.now() >= deadline) return false
    await pause(LOOK_EVERY_MS)
  }
  return true
}

/** Clean-up goes on past a step that fails: it all stays in the folder of this run. */
export async function cleanUp(...steps: readonly (() => unknown)[]): Promise<void> {
  for (const step of steps) {
    try {
      await step()
    } catch {}
  }
}
