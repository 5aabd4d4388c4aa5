import type {
  PageDocument,
  PageElement,
  PageRange,
  PageText,
  ServerFrame,
  ServerPage,
} from '../session/inPage.ts'
import { signsIn, type TextChange, textChanges } from './textChanges.ts'

/** What the script fails with when it can't tell which part of the text is which. */
export const HOLDS_MORE = 'The field holds more than it shows.'

interface Step extends TextChange {
  /** How many signs the text must have before it; null where that was already looked at. */
  readonly length: number | null
}

/** Changes a formatted text only where it shall read otherwise, so that the rest keeps its links and letters. */
export function rewriteScript(target: string, old: string, wanted: string): string {
  // From the last on, since what stands before a change keeps its count.
  const changes = textChanges(old, wanted).toReversed()
  const { length } = signsIn(old)
  const steps = changes.map((change, index): Step => ({ ...change, length: index === 0 ? length : null }))
  return `page => (${rewrite})(page, ...${JSON.stringify([target, steps, wanted, HOLDS_MORE])}, ${select}, ${enter})`
}

async function rewrite(
  page: ServerPage,
  target: string,
  steps: readonly Step[],
  wanted: string,
  holdsMore: string,
  selectIn: typeof select,
  enterText: typeof enter,
): Promise<void> {
  const editor = page.locator(target)
  const frame = await (await editor.elementHandle({ timeout: 5000 })).ownerFrame()
  // "Type your message here" goes as soon as somebody comes to write there.
  await editor.evaluate(text => text.focus(), undefined, { timeout: 5000 })
  await page.waitForTimeout(50)
  const isEmpty = await editor.evaluate(text => text.innerText.trim() === '', undefined, { timeout: 5000 })
  if (isEmpty && steps.some(({ length }) => length)) return await enterText(page, frame, wanted)
  for (const step of steps) {
    if (!(await editor.evaluate(selectIn, step, { timeout: 5000 }))) throw new Error(holdsMore)
    await (step.entry ? enterText(page, frame, step.entry) : page.keyboard.press('Delete'))
  }
}

declare const document: PageDocument
declare const NodeFilter: { readonly SHOW_TEXT: number }
declare const getSelection: () => {
  readonly anchorNode: { readonly data?: string }
  readonly anchorOffset: number
  removeAllRanges(): void
  addRange(range: PageRange): void
  modify(alter: 'move', direction: 'forward', by: 'character'): void
}

/** Selects what lies between two edges of signs, unless the text has another length than it was read with. */
function select(editor: PageElement, { start, end, length }: Step): boolean {
  const signs: { readonly node: PageText; readonly edges: readonly [number, number] }[] = []
  const walker = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!node.parentElement.checkVisibility({ visibilityProperty: true })) continue
    for (const { 0: sign, index } of node.data.matchAll(/[^\s\u200b\ufeff]/gu)) {
      signs.push({ node, edges: [index, index + sign.length] })
    }
  }
  if (length !== null && signs.length !== length) return false
  editor.focus()
  const range = document.createRange()
  range.selectNodeContents(editor)
  const [first, last] = [signs[start >> 1], signs[end >> 1]]
  if (first && last) {
    range.setStart(first.node, first.edges[start % 2 === 0 ? 0 : 1])
    range.setEnd(last.node, last.edges[end % 2 === 0 ? 0 : 1])
  }
  const selection = getSelection()
  selection.removeAllRanges()
  selection.addRange(range)
  return true
}

/**
 * Types a text with its line breaks. Some editors leave out those that aren't typed as keys; with Shift, the key sends
 * nothing in a chat.
 */
async function enter(page: ServerPage, frame: ServerFrame, entry: string): Promise<void> {
  const [first, ...lines] = entry.split('\n')
  const present = () =>
    frame.evaluate(() => {
      const { anchorNode, anchorOffset } = getSelection()
      return { shown: document.activeElement.innerText, atCaret: anchorNode.data?.slice(0, anchorOffset) }
    })
  if (first) await page.keyboard.insertText(first)
  if (lines.length === 0) return
  const before = await present()
  await page.keyboard.insertText('\n')
  const after = await present()
  if (after.shown !== before.shown) {
    // Where text follows, the browser leaves the caret in front of the break.
    if (after.atCaret && after.atCaret === before.atCaret) {
      await frame.evaluate(() => getSelection().modify('move', 'forward', 'character'))
    }
    const rest = lines.join('\n')
    if (rest) await page.keyboard.insertText(rest)
    return
  }
  for (const line of lines) {
    await page.keyboard.press('Shift+Enter')
    if (line) await page.keyboard.insertText(line)
  }
}
