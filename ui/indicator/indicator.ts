import { INDICATOR_IDS, type IndicatorBridge } from '../../src/shared/indicator.ts'
import './indicator.css'

declare global {
  var indicator: IndicatorBridge
}

const title = element(INDICATOR_IDS.title, HTMLElement)
const shortcut = element(INDICATOR_IDS.shortcut, HTMLElement)
const stop = element(INDICATOR_IDS.stop, HTMLButtonElement)
// The area around the button hears the pointer leave also while the button is disabled.
const stopArea = element('stop-area', HTMLElement)

indicator.onState(state => {
  title.textContent = state.title
  shortcut.textContent = state.shortcut ?? ''
  shortcut.hidden = state.shortcut === null
  stop.disabled = false
})

// Clicks pass through the strip to the program below it, except while the pointer is over the button.
stopArea.addEventListener('pointerenter', () => indicator.setInteractive(true))
stopArea.addEventListener('pointerleave', () => indicator.setInteractive(false))

stop.addEventListener('click', async () => {
  stop.disabled = true
  try {
    await indicator.stop()
  } catch {
    // The button comes back, so the user can press it again.
  } finally {
    stop.disabled = false
  }
})

function element<T extends HTMLElement>(id: string, kind: new () => T): T {
  const found = document.getElementById(id)
  if (!(found instanceof kind)) throw new Error(`The page lacks the element ${id}.`)
  return found
}
