/** Scrolls smoothly, or at once for people who asked for less motion. */
export function bringIntoView(element: Element, block: 'start' | 'center' | 'end'): void {
  const still = matchMedia('(prefers-reduced-motion: reduce)').matches
  element.scrollIntoView({ block, behavior: still ? 'auto' : 'smooth' })
}
