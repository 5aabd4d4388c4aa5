/** What the script fails with when all is well: after one that succeeds, the server waits for the page to settle. */
export const REWRITTEN = 'The text is as it should be.'

/**
 * Selects what differs between a formatted text and the one that it shall become, and gives what belongs there. Blanks
 * don't count: the page breaks its lines by other means.
 */
const SELECT_CHANGE = String.raw`(editor, text) => {
  const places = []
  const walker = document.createTreeWalker(editor, NodeFilter.SHOW_TEXT)
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    for (let offset = 0; offset < node.data.length; offset++) {
      if (/[^\s\u200b\ufeff]/.test(node.data[offset])) places.push({ node, offset, sign: node.data[offset] })
    }
  }
  const signs = [...text.matchAll(/\S/g)]
  // Halves of an emoji are compared like whole signs.
  const most = Math.min(places.length, signs.length)
  let before = 0
  while (before < most && places[before].sign === signs[before][0]) before++
  let behind = 0
  while (behind < most - before && places.at(-1 - behind).sign === signs.at(-1 - behind)[0]) behind++
  const range = document.createRange()
  range.selectNodeContents(editor)
  const [last, next] = [places[before - 1], places[places.length - behind]]
  if (last) range.setStart(last.node, last.offset + 1)
  if (behind > 0) range.setEnd(next.node, next.offset)
  editor.focus()
  const selection = getSelection()
  selection.removeAllRanges()
  selection.addRange(range)
  const start = before > 0 ? signs[before - 1].index + 1 : 0
  const end = behind > 0 ? signs.at(-behind).index : text.length
  return { isSame: before + behind === places.length && places.length === signs.length, text: text.slice(start, end) }
}`

/** Changes a formatted text only where it shall read otherwise, so that the rest keeps its links and letters. */
export function rewriteScript(target: string, text: string): string {
  return `async page => {
    const editor = page.locator(${JSON.stringify(target)})
    const change = await editor.evaluate(${SELECT_CHANGE}, ${JSON.stringify(text)}, { timeout: 5000 })
    if (!change.isSame) await (change.text ? page.keyboard.insertText(change.text) : page.keyboard.press('Delete'))
    throw new Error(${JSON.stringify(REWRITTEN)})
  }`
}
