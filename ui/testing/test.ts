import { test as base } from 'vitest'
import { type AppOptions, openApp } from './app.ts'
import { launchBrowser, type PageOptions, preparePage, type ServedPage } from './browser.ts'
import { buildPages } from './pages.ts'

/**
 * Tests of the interface in a real browser. `open` shows the built page with a scripted main process; a test
 * fails when its page reports an error or breaks its content-security policy.
 */
export const test = base
  .extend('pages', { scope: 'file' }, () => buildPages())
  // biome-ignore lint/correctness/noEmptyPattern: the test runner reads the needed fixtures from the pattern.
  .extend('browser', { scope: 'file' }, async ({}, { onCleanup }) => {
    const browser = await launchBrowser()
    onCleanup(() => browser.close())
    return browser
  })
  .extend('prepare', async ({ browser, pages }, { onCleanup }) => {
    const served: ServedPage[] = []
    onCleanup(async () => {
      for (const { page } of served) await page.context().close()
      const problems = served.flatMap(page => page.problems)
      if (problems.length > 0) throw new Error(problems.join('\n'))
    })
    return async (options?: PageOptions) => {
      const page = await preparePage(browser, pages, options)
      served.push(page)
      return page.page
    }
  })
  .extend(
    'open',
    ({ prepare }) =>
      async (options: AppOptions = {}) =>
        openApp(await prepare(options), options),
  )
