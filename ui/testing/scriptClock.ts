import type { Page } from 'playwright-core'

/**
 * Tells how many milliseconds the page's scripts have run so far. It counts time on the processor, which leaves out
 * most of what else the computer does, but not that others crowd its caches.
 */
export async function scriptClock(page: Page): Promise<() => Promise<number>> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return (metrics.find(metric => metric.name === 'ScriptDuration')?.value ?? 0) * 1000
  }
}
