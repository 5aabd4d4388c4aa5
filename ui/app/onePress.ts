import { isTypingTarget, pressedIn } from './keys.ts'

/** Two presses that are closer are one to the hand that made them. */
const DOUBLE_PRESS_MS = 300

interface Press {
  readonly control: string
  readonly target: EventTarget | null
  readonly at: number
}

/**
 * One press does one thing, whatever it does to the page: a key that is held down or hit twice would otherwise go on
 * with the control that has taken the place, or the focus, of the one that was meant. Heard before every control.
 */
export function watchPresses(page: Window): void {
  let last: Press | null = null
  const forget = () => {
    last = null
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.isComposing) return
    const target = pressedIn(event)
    const presses = event.key === 'Enter' || (event.key === ' ' && !isTypingTarget(target))
    if (!presses && event.key !== 'Escape') return forget()
    if (event.repeat) {
      // A held space bar presses once, or goes on scrolling.
      if (event.key !== ' ' && !writesLines(event, target)) claim(event)
      return
    }
    if (event.key === 'Escape') return forget()
    const press = { control: nameOf(target), target, at: performance.now() }
    const isSecond = last && press.at - last.at < DOUBLE_PRESS_MS
    if (isSecond && press.control && (last?.target !== target || last.control !== press.control)) claim(event)
    else last = press
  }
  page.addEventListener('keydown', onKeyDown, true)
  // Whoever points or writes in between means another press.
  for (const event of ['pointerdown', 'input']) page.addEventListener(event, forget, true)
}

function claim(event: Event): void {
  event.preventDefault()
  event.stopImmediatePropagation()
}

/** A text of several lines takes as many as the user wants; whether Enter sends it is for `sendOnEnter` to say. */
function writesLines({ key }: KeyboardEvent, target: EventTarget | null): boolean {
  return key === 'Enter' && isTypingTarget(target) && !target.matches('input, select')
}

/** What a press on an element does, as far as its words tell; empty where a press does nothing by itself. */
function nameOf(target: EventTarget | null): string {
  if (isTypingTarget(target)) return target.tagName
  const control = target instanceof Element && target.matches('button, a, summary') ? target : null
  return control ? (control.ariaLabel ?? control.textContent ?? control.tagName) : ''
}
