import type { PageDocument, PageElement, PageText } from './inPage.ts'

declare const document: PageDocument
declare const getComputedStyle: (element: PageElement) => { readonly display: string }

/**
 * Texts that stand apart in a line, and that outlines run together, since only their looks part them: "Bathroom" and "enum.rooms.bath".
 * Runs in the page, and gets there as its own source text.
 */
export function findJoined(): readonly (readonly string[])[] {
  const SHOW_TEXT = 4
  const MIN_GAP = 3
  const range = document.createRange()
  const placeOf = (text: PageText) => {
    range.setStart(text, 0)
    range.setEnd(text, text.data.length)
    return range.getBoundingClientRect()
  }
  const isInline = (element: PageElement) => getComputedStyle(element).display === 'inline'
  const isWithin = (one: PageElement, other: PageElement) => one.parentElement === other && isInline(one)
  const isBeside = ({ parentElement: one }: PageText, { parentElement: other }: PageText) =>
    isWithin(one, other) ||
    isWithin(other, one) ||
    (one.parentElement === other.parentElement && isInline(one) && isInline(other))
  const isApart = (one: PageText, other: PageText) => {
    const [before, behind] = [placeOf(one), placeOf(other)]
    const isOnLine = behind.top < before.top + before.height && before.top < behind.top + behind.height
    return isOnLine && behind.left - before.left - before.width >= MIN_GAP
  }
  // What a meter says of a new password may end the line above: "Strong" and "Re-type:".
  const isLabelBelow = (text: PageText) =>
    text.previousSibling?.nodeName === 'BR' && /[:：]\s*$/.test(text.data)
  const runs: string[][] = []
  const walker = document.createTreeWalker(document.body, SHOW_TEXT)
  let last: PageText | undefined
  for (let text = walker.nextNode(); text; text = walker.nextNode()) {
    const said = text.data.replace(/\s+/g, ' ').trim()
    const run = runs.at(-1)
    const before = last
    const isNext = before && /\S$/.test(before.data) && /^\S/.test(text.data) && isBeside(before, text)
    last = text
    if (!said) continue
    if (run && isLabelBelow(text)) runs.push([run.join(''), ` ${said}`])
    else if (!run || !isNext) runs.push([said])
    else if (isApart(before, text)) run.push(said)
    else run.push(`${run.pop() ?? ''}${said}`)
  }
  return runs.filter(({ length }) => length > 1)
}
