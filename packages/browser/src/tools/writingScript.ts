import { CODE_EDITOR, CODE_LINE } from '../session/codeEditors.ts'
import type { Limit, PageDocument, PageElement, ServerPage } from '../session/inPage.ts'
import type { PageView } from '../session/PageReading.ts'
import { serverTarget } from './browserTool.ts'
import { HOLDS_MORE, rewriteScript } from './rewriteScript.ts'

interface Writing extends Limit {
  /** The page is to take notice once more, also of what the field holds already. */
  readonly isAgain?: boolean
}

/** Puts a text in the place of what a field holds. */
export function writingScript(ref: string, text: string, view: PageView, limit: Writing): string {
  const field = view.element(ref)
  const target = serverTarget(ref, view)
  // Programs that keep texts as files part them by their last line breaks, which a model easily leaves out.
  const isEnded = !text || lastBreaks(text) !== '' || field?.flags.includes('code')
  const whole = isEnded ? text : text + lastBreaks(field?.text ?? '')
  const given = JSON.stringify({ target, text: whole, ...limit })
  const filling = `page => (${fill})(page, ${given}, ${selectInstead})`
  // It would lose its links and letters if it were written anew.
  const writing = field?.flags.includes('editable') ? rewriting(target, field.text, text, filling) : filling
  return `page => (${write})(page, ${given}, ${JSON.stringify(CODE)}, ${writing}, ${paste})`
}

function rewriting(target: string, old: string, text: string, filling: string): string {
  // Some editors, too, see only by a key that something was entered.
  const script = `page => (${rewriteScript(target, old, text)})(page).then(() => page.keyboard.press('Shift'))`
  if (old) return script
  return `page => (${script})(page).catch(error => {
    if (!String(error).includes(${JSON.stringify(HOLDS_MORE)})) throw error
    return (${filling})(page)
  })`
}

function lastBreaks(text: string): string {
  return /(?<!\s)[^\S\n]*(\n\s*)$/.exec(text)?.[1] ?? ''
}

interface Filling extends Writing {
  readonly target: string
  readonly text: string
}

async function fill(
  page: ServerPage,
  { target, text, timeout, isAgain }: Filling,
  selectOther: typeof selectInstead,
): Promise<void> {
  const field = page.locator(target)
  // What a page saves by itself, it would save once more.
  const held = await field.evaluate(({ value }) => value, undefined, { timeout })
  if (held === text && !isAgain) return
  // Some pages put the cursor behind the text once the field has the focus, and what was selected before stays there.
  await field.focus({ timeout })
  if (!(await field.evaluate(selectOther, undefined, { timeout }))) {
    // Some pages offer to make something new only once its list is open, and take nothing that wasn't offered.
    const suggests = (input: PageElement) => input.closest('[role=combobox], [aria-autocomplete]') !== null
    const last = (await field.evaluate(suggests, undefined, { timeout })) ? ([...text].at(-1) ?? '') : ''
    await field.fill(text.slice(0, text.length - last.length), { timeout })
    if (last) await page.keyboard.insertText(last)
  } else await (text ? page.keyboard.insertText(text) : page.keyboard.press('Delete'))
  // Some pages see only by a key that something was entered.
  await page.keyboard.press('Shift')
}

/**
 * Many a list of recipients hands the cursor on to a field of its own, which then holds what is to be replaced. Where numbers
 * are shown as texts, the field for the number may take the place of the text as soon as that has the cursor.
 */
function selectInstead(field: PageElement): boolean {
  const isGone = field.getClientRects().length === 0
  let hasCome = isGone && field.parentElement?.contains(document.activeElement) === true
  // A field that can't get the cursor leaves it where it is.
  field.addEventListener('focus', () => (hasCome = true), { once: true })
  field.focus()
  const other = document.activeElement
  if (!hasCome || !other || other === field || !other.matches('input, textarea')) return false
  other.select()
  return true
}

/** What the script fails with when an editor of code didn't give up all that it held. */
export const HOLDS_OTHER = 'The editor shows other lines, too.'

const CODE = {
  editor: CODE_EDITOR,
  entry: 'textarea, .cm-content, .native-edit-context',
  line: CODE_LINE,
  holdsOther: HOLDS_OTHER,
}

async function write(
  page: ServerPage,
  { target, text, timeout }: Filling,
  code: typeof CODE,
  writePlain: (page: ServerPage) => Promise<void>,
  pasteText: typeof paste,
): Promise<void> {
  const field = page.locator(target)
  const focus = (element: PageElement, { editor, entry }: typeof CODE) => {
    const input = element.closest(editor)?.querySelector(entry)
    input?.focus()
    return Boolean(input)
  }
  if (!(await field.evaluate(focus, code, { timeout }))) return await writePlain(page)
  await page.keyboard.press('ControlOrMeta+A')
  if (!text) await page.keyboard.press('Delete')
  // Of what is typed, they complete brackets and indent lines.
  else if (!(await field.evaluate(pasteText, text))) await page.keyboard.insertText(text)
  const linesIn = (element: PageElement, { editor, line }: typeof CODE) =>
    [...(element.closest(editor)?.querySelectorAll(line) ?? [])]
      .map(each => ({ top: each.getBoundingClientRect().y, text: each.textContent }))
      .toSorted((one, other) => one.top - other.top)
      .map(each => each.text)
      .join('')
  const signsIn = (shown: string) => shown.replace(/[\s\u200b\ufeff]/g, '')
  const wanted = signsIn(text)
  // They draw it a moment later.
  for (let tries = 0; tries < 20; tries++) {
    const shown = signsIn(await field.evaluate(linesIn, code))
    if (wanted ? shown && wanted.includes(shown) : !shown) return
    await page.waitForTimeout(100)
  }
  throw new Error(code.holdsOther)
}

declare const DataTransfer: new () => { setData(kind: string, data: string): void }
declare const ClipboardEvent: new (kind: string, given: object) => { readonly defaultPrevented: boolean }

/** Gives whether the focused field took it. The clipboard stays as it is. */
function paste(_: PageElement, text: string): boolean {
  const clipboardData = new DataTransfer()
  clipboardData.setData('text/plain', text)
  const event = new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true })
  document.activeElement.dispatchEvent(event)
  return event.defaultPrevented
}

/** Does one after the other. */
export function inTurn(scripts: readonly string[]): string {
  const steps = scripts.map(script => `await (${script})(page, isSending)`)
  return `async (page, isSending) => { ${steps.join('\n')} }`
}

declare const document: PageDocument

/**
 * Many a page checks or saves an entry only once its field is left, as by the click that sends the form. A frame whose page
 * waits for the user doesn't answer.
 */
export const LEAVE = leavingScript(true)

/** Its list stays closed. */
export const LEAVE_LIST = leavingScript(false)

function leavingScript(comesBack: boolean): string {
  return `async page => {
    const leaving = page.frames().map(frame => frame.evaluate(${leave}, ${comesBack}))
    await Promise.race([Promise.allSettled(leaving), page.waitForTimeout(500)])
  }`
}

/**
 * Keys still go to the field. Where the focus goes nowhere, many a page closes the menu or the dialog in which the field
 * stands, so it goes to the nearest button.
 */
async function leave(comesBack: boolean): Promise<void> {
  const field = document.activeElement
  if (!field?.matches('input, textarea')) return
  let button: PageElement | undefined
  for (let around = field.parentElement; around && !button; around = around.parentElement) {
    const buttons = [...around.querySelectorAll('button:not(:disabled), [role=button][tabindex="0"]')]
    button = buttons.find(each => each.getClientRects().length > 0 && !each.contains(field))
  }
  button?.focus({ preventScroll: true })
  if (document.activeElement === field) field.blur()
  // Many a page takes the entry only once this script pauses. Before that, it would put back what the field held.
  await Promise.resolve()
  if (comesBack) field.focus({ preventScroll: true })
}
