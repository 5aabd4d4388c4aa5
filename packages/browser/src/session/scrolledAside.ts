import type { PageDocument, PageElement } from './inPage.ts'

declare const document: PageDocument
declare const getComputedStyle: (element: PageElement) => { readonly overflowX: string }

/**
 * A press on what stands beside the part that a page shows, such as the next month of a strip, scrolls it there, though no user
 * could, or could scroll it back: the page then names the wrong month above its table. Runs in the page, before a step, and
 * notes on each such strip how it stands.
 */
export function noteStrips(pressed: PageElement): void {
  const own = pressed.getBoundingClientRect()
  for (let strip = pressed.parentElement; strip; strip = strip.parentElement) {
    const { x, width } = strip.getBoundingClientRect()
    const isBeside = width > 0 && (own.x >= x + width || own.x + own.width <= x)
    if (isBeside && getComputedStyle(strip).overflowX === 'hidden')
      strip.setAttribute('data-scrolled', String(strip.scrollLeft))
  }
}

/** Puts them back after the step, and tells whether that moved any. */
export function putStripsBack(): boolean {
  let hasMoved = false
  for (const strip of document.querySelectorAll('[data-scrolled]')) {
    const stood = Number(strip.getAttribute('data-scrolled'))
    strip.removeAttribute('data-scrolled')
    if (strip.scrollLeft === stood) continue
    strip.scrollLeft = stood
    hasMoved = true
  }
  return hasMoved
}
