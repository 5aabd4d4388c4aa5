import type { PageDocument, ServerPage } from './inPage.ts'

/** Empties the frames that have yet to load anything. */
export const EMPTY_FRAMES = `page => (${emptyFrames})(page)`

declare const document: PageDocument

async function emptyFrames(page: ServerPage): Promise<void> {
  await page.frames()[0]?.evaluate(() => {
    for (const frame of document.querySelectorAll('iframe[src]:not([srcdoc])')) {
      // What came from elsewhere can't be looked into.
      if (frame.contentDocument?.URL === 'about:blank') frame.setAttribute('src', 'about:blank')
    }
  })
}
