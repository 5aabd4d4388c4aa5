/** What has the focus, also inside an editor that keeps its own tree: that tree's host can't take it back. */
export function focusedElement(): Element | null {
  let element = document.activeElement
  while (element?.shadowRoot?.activeElement) element = element.shadowRoot.activeElement
  return element
}
