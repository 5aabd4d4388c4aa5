/** As the `ref` of what appears when something is opened: it scrolls into view where the window is too small for it. */
export function showWhole(element: HTMLElement | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
