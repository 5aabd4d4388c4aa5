import type { Target } from '../browser/Browser.ts'
import type { Off } from '../platform.ts'

const LOOK_EVERY_MS = 5000
/** As long as browsers wait before they offer to end a page. */
const LOOKS_WITHOUT_ANSWER = 3

/**
 * Ends a page that is caught in an endless loop, as if it had crashed. The browser itself would wait for it forever,
 * even when the user closes its window. A page that gave a sign of life since the last look need not be asked, and
 * couldn't always answer: the browser has it take in all keys first, which can be thousands from a text expander.
 */
export function endWhenStuck(page: Pick<Target, 'send'>, signsOfLife: () => number): Off {
  let missed = -1
  let seen = signsOfLife()
  const answered = (): void => {
    missed = -1
  }
  // Looks are counted, not time: the computer may have slept.
  const timer = setInterval(() => {
    const before = seen
    seen = signsOfLife()
    if (seen > before) return answered()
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
