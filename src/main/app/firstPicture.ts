import { within } from '@velmora/ground'
import type { Page } from '@velmora/platform'

/** Far longer than a slow computer takes. A page that fails keeps nothing else from starting. */
const LONGEST_WAIT_MS = 10_000

/** The page marks that it has its data, and draws it with the next frame. */
const DRAWN = `new Promise(resolve => {
  const page = document.documentElement
  const look = () => {
    if (page.dataset.appReady === '1') requestAnimationFrame(() => requestAnimationFrame(resolve))
  }
  new MutationObserver(look).observe(page, { attributes: true })
  look()
})`

/** Resolves when a window that opens shows the user's data; at once when there is none. */
export async function firstPicture(
  window: { readonly page: Pick<Page, 'on' | 'run'> } | undefined,
): Promise<void> {
  if (!window) return
  const loaded = new Promise<void>(resolve => {
    window.page.on('loaded', resolve)
  })
  // A page that goes away meanwhile is followed by another one, or by the end.
  const drawn = loaded.then(() => window.page.run(DRAWN)).catch(() => undefined)
  await within(drawn, LONGEST_WAIT_MS)
}
