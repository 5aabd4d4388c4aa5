import type { GatedBrowser, GatedPage } from './serverBrowser.ts'

// Runs in the automation server, and gets there as its own source text: it can't use anything from outside itself but what it
// is given, and these types.

/** Gives the pages that don't answer, though no dialog keeps them from it. */
export function findStuck(browser: GatedBrowser): () => Promise<readonly GatedPage[]> {
  const asking = new Set<GatedPage>()
  const watch = (page: GatedPage) => {
    page.on('dialog', () => void asking.add(page))
    page.on('dialogclosed', () => void asking.delete(page))
    page.on('close', () => void asking.delete(page))
  }
  browser.on('page', watch)
  for (const page of browser.pages()) watch(page)
  return async () => {
    const answers = browser.pages().map(async page => {
      const late = new Promise<boolean>(resolve => setTimeout(resolve, 3_000, true))
      const isStuck =
        !asking.has(page) && (await Promise.race([page.evaluate(() => false).catch(() => false), late]))
      return isStuck ? [page] : []
    })
    return (await Promise.all(answers)).flat()
  }
}
