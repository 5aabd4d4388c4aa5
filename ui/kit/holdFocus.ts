import { firstControl } from './firstControl.ts'

/**
 * Remembers which control has the focus. The returned function gives the focus back if it got lost meanwhile: to
 * the control, or to its neighbour when the control has gone or can't be used. A focus that went elsewhere stays
 * there.
 */
export function holdFocus(): () => void {
  const held = document.activeElement
  const places: { readonly parent: Element; readonly index: number }[] = []
  for (
    let element = held;
    element?.parentElement && !element.matches('main');
    element = element.parentElement
  ) {
    const parent = element.parentElement
    places.push({ parent, index: [...parent.children].indexOf(element) })
  }
  return () => {
    if (document.activeElement && document.activeElement !== document.body) return
    const left = places.find(place => place.parent.isConnected)
    if (!(held instanceof HTMLElement) || !left) return
    const next = left.parent.children[left.index] ?? left.parent.lastElementChild
    const isUsable = held.isConnected && !held.matches(':disabled')
    const target = isUsable ? held : ((next && firstControl(next)) ?? firstControl(left.parent))
    target?.focus({ preventScroll: true })
  }
}
