import type { Limit, PageDocument, ServerPage } from '../session/inPage.ts'
import type { PageView } from '../session/PageReading.ts'
import { serverTarget } from './browserTool.ts'
import { HOLDS_MORE, rewriteScript } from './rewriteScript.ts'

/** Puts a text in the place of what a field holds. */
export function writingScript(ref: string, text: string, view: PageView, { timeout }: Limit): string {
  const field = view.element(ref)
  const target = serverTarget(ref, view)
  const old = field?.text ?? ''
  // Programs that keep texts as files part them by their last line breaks, which a model easily leaves out.
  const isEnded = !text || lastBreaks(text) !== ''
  const whole = isEnded ? text : text + lastBreaks(old)
  const filling = `page => (${fill})(page, ${JSON.stringify({ target, text: whole, timeout })})`
  if (!field?.flags.includes('editable')) return filling
  // It would lose its links and letters if it were written anew.
  const rewriting = rewriteScript(target, old, text)
  if (old) return rewriting
  const isNoText = JSON.stringify(HOLDS_MORE)
  return `page => (${rewriting})(page).catch(error => {
    if (!String(error).includes(${isNoText})) throw error
    return (${filling})(page)
  })`
}

function lastBreaks(text: string): string {
  return /(?<!\s)[^\S\n]*(\n\s*)$/.exec(text)?.[1] ?? ''
}

interface Filling extends Limit {
  readonly target: string
  readonly text: string
}

async function fill(page: ServerPage, { target, text, timeout }: Filling): Promise<void> {
  const field = page.locator(target)
  // What a page saves by itself, it would save once more.
  const held = await field.evaluate(({ value }) => value, undefined, { timeout })
  if (held !== text) await field.fill(text, { timeout })
}

/** Does one after the other. */
export function inTurn(scripts: readonly string[]): string {
  const steps = scripts.map(script => `await (${script})(page, isSending)`)
  return `async (page, isSending) => { ${steps.join('\n')} }`
}

declare const document: PageDocument

/** Many a page checks or saves an entry only once its field is left, as by the click that sends the form. */
export const LEAVE = `async page => { await Promise.allSettled(page.frames().map(frame => frame.evaluate(${leave}))) }`

/** Keys still go to the field. */
function leave(): void {
  const field = document.activeElement
  if (!field?.matches('input, textarea')) return
  field.blur()
  field.focus()
}
