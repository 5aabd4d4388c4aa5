import { firstControl } from './firstControl.ts'
import { focusedElement } from './focusedElement.ts'

interface Place {
  readonly parent: Element
  readonly index: number
}

/**
 * Remembers which control has the focus. The returned function gives the focus back if it got lost meanwhile: to
 * the control, or to its neighbour when the control has gone or can't be used. A focus that went elsewhere stays
 * there.
 */
export function holdFocus(): () => void {
  const held = focusedElement()
  const places: Place[] = []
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
    if (!(held instanceof HTMLElement)) return
    const isUsable = held.isConnected && !held.matches(':disabled')
    const target = isUsable ? held : nearestControl(places)
    target?.focus({ preventScroll: true })
  }
}

/** In what has taken the lost control's place, or else around it. */
function nearestControl(places: readonly Place[]): HTMLElement | null {
  for (const { parent, index } of places) {
    if (!parent.isConnected) continue
    const next = parent.children[index] ?? parent.lastElementChild
    const control = (next && firstControl(next)) ?? firstControl(parent)
    if (control) return control
  }
  return null
}
