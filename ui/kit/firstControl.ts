/** What the keyboard can reach. */
export const FOCUSABLE_SELECTOR =
  ':is(button, input, select, textarea, a[href], [tabindex]):not(:disabled, [tabindex="-1"])'

/** The element itself when the user can use it, else the first control in it that is enabled. */
export function firstControl(element: Element): HTMLElement | null {
  return element instanceof HTMLElement && element.matches(FOCUSABLE_SELECTOR)
    ? element
    : element.querySelector<HTMLElement>(FOCUSABLE_SELECTOR)
}
