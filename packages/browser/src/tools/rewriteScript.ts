import { signsIn, textChanges } from './textChanges.ts'

/** What the script fails with when all is well: after one that succeeds, the server waits for the page to settle. */
export const REWRITTEN = 'The text is as it should be.'

/** What it fails with when it can't tell which part of the text is which. */
export const HOLDS_MORE = 'The field holds more than it shows.'

/** Selects what lies between two edges of signs, unless the text has another length than it was read with. */
const SELECT = String.raw`(editor, { start, end, length }) => {
  const signs = []
  const walker = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!node.parentElement.checkVisibility({ visibilityProperty: true })) continue
    for (const { 0: sign, index } of node.data.matchAll(/[^\s\u200b\ufeff]/gu)) {
      signs.push({ node, edges: [index, index + sign.length] })
    }
  }
  if (length !== null && signs.length !== length) return false
  editor.focus()
  const place = edge => {
    const { node, edges } = signs[edge >> 1]
    return [node, edges[edge & 1]]
  }
  const range = document.createRange()
  range.selectNodeContents(editor)
  if (signs.length > 0) {
    range.setStart(...place(start))
    range.setEnd(...place(end))
  }
  const selection = getSelection()
  selection.removeAllRanges()
  selection.addRange(range)
  return true
}`

/**
 * Types a text with its line breaks. Some editors leave out those that aren't typed as keys; with Shift, the key sends
 * nothing in a chat.
 */
const ENTER = String.raw`async (page, frame, entry) => {
  const [first, ...lines] = entry.split('\n')
  const shown = () => frame.evaluate(() => document.activeElement.innerText)
  if (first) await page.keyboard.insertText(first)
  if (lines.length === 0) return
  const before = await shown()
  await page.keyboard.insertText('\n')
  if (await shown() !== before) {
    const rest = lines.join('\n')
    if (rest) await page.keyboard.insertText(rest)
    return
  }
  for (const line of lines) {
    await page.keyboard.press('Shift+Enter')
    if (line) await page.keyboard.insertText(line)
  }
}`

/** Changes a formatted text only where it shall read otherwise, so that the rest keeps its links and letters. */
export function rewriteScript(target: string, old: string, wanted: string): string {
  // From the last on, since what stands before a change keeps its count.
  const changes = textChanges(old, wanted).toReversed()
  const { length } = signsIn(old)
  const steps = changes.map((change, index) => ({ ...change, length: index === 0 ? length : null }))
  return `async page => {
    const editor = page.locator(${JSON.stringify(target)})
    const frame = await (await editor.elementHandle({ timeout: 5000 })).ownerFrame()
    for (const change of ${JSON.stringify(steps)}) {
      if (!(await editor.evaluate(${SELECT}, change, { timeout: 5000 }))) {
        throw new Error(${JSON.stringify(HOLDS_MORE)})
      }
      await (change.entry ? (${ENTER})(page, frame, change.entry) : page.keyboard.press('Delete'))
    }
    throw new Error(${JSON.stringify(REWRITTEN)})
  }`
}
