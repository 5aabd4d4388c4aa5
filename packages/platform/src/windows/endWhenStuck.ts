import type { Target } from '../browser/Browser.ts'
import type { Off } from '../platform.ts'

const LOOK_EVERY_MS = 5000
/** As long as browsers wait before they offer to end a page. */
const LOOKS_WITHOUT_ANSWER = 3

/**
 * Ends a page that is caught in an endless loop, as if it had crashed. The browser itself would wait for it forever,
 * even when the user closes its window. A page that took a message since the last look need not be asked.
 */
export function endWhenStuck(page: Pick<Target, 'send'>, messagesTaken: () => number): Off {
  let missed = -1
  let taken = messagesTaken()
  const answered = (): void => {
    missed = -1
  }
  // Looks are counted, not time: the computer may have slept.
  const timer = setInterval(() => {
    const before = taken
    taken = messagesTaken()
    if (taken > before) return answered()
    missed++
    if (missed === 0) page.send('Runtime.evaluate', { expression: '0' }).then(answered, answered)
    if (missed < LOOKS_WITHOUT_ANSWER) return
    // The browser ends no page that is to load another one, which a stuck page never lets begin.
    page.send('Page.stopLoading', {}).catch(() => undefined)
    page.send('Page.crash', {}).catch(() => undefined)
  }, LOOK_EVERY_MS)
  timer.unref()
  return () => clearInterval(timer)
}
