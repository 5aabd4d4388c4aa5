import { bringIntoView, firstControl } from '../kit/index.ts'
import { MAIN_ID } from './useArrival.ts'

const MAX_ATTEMPTS = 90
const FLASH_MS = 1600

export interface RevealOptions {
  /** Also press the control when it is a button. */
  readonly click?: boolean
  /** Revealed, without a press, when the control never shows up. */
  readonly fallback?: string
}

/** Brings a control marked with `data-anchor` into view; the page just moved to may need some frames to draw it. */
export function revealAnchor(anchor: string, options: RevealOptions = {}, attempt = 1): void {
  requestAnimationFrame(() => {
    const found = document.querySelector<HTMLElement>(`[data-anchor="${CSS.escape(anchor)}"]`)
    if (found) reveal(found, options.click === true)
    else if (attempt < MAX_ATTEMPTS) revealAnchor(anchor, options, attempt + 1)
    else if (options.fallback) revealAnchor(options.fallback)
  })
}

function reveal(element: HTMLElement, click: boolean): void {
  const held = document.activeElement
  const focusControl = () => {
    if (document.activeElement === held) firstControl(element)?.focus({ preventScroll: true })
  }
  // What still loads above it would push it away again, and what loads in it may be the control.
  const settling = new ResizeObserver(() => {
    bringIntoView(element, 'center')
    focusControl()
  })
  for (const part of document.getElementById(MAIN_ID)?.children ?? []) settling.observe(part)
  focusControl()
  const control = firstControl(element)
  if (click && control instanceof HTMLButtonElement) control.click()
  element.dataset.flash = ''
  setTimeout(() => {
    delete element.dataset.flash
    settling.disconnect()
  }, FLASH_MS)
}
