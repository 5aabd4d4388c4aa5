import { HtmlNode } from './HtmlNode.ts'
import { PageBuilder } from './PageBuilder.ts'
import { tagReader } from './readTag.ts'

/**
 * Reads any text as a page, however broken its markup is. The time it takes grows with the length of the text only:
 * an end that is missing is searched for once, not again from every beginning.
 */
export function parseHtml(html: string): HtmlNode {
  const page = new PageBuilder(html)
  const readTag = tagReader(html)
  const declarationEnd = declarationReader(html)
  let read = 0
  for (let at = html.indexOf('<'); at >= 0; at = html.indexOf('<', Math.max(read, at + 1))) {
    const tag = readTag(at)
    const end = tag?.end ?? declarationEnd(at)
    if (end === undefined) continue
    page.addText(read, at)
    read = tag ? page.addTag(tag) : end
  }
  page.addText(read, html.length)
  return new HtmlNode(page.finish(), 0)
}

/** Gives the function that finds the end of the comment, CDATA section or other declaration at a place. */
function declarationReader(html: string): (at: number) => number | undefined {
  const kinds = [
    { opening: '<!--', closing: '-->' },
    { opening: '<![CDATA[', closing: ']]>' },
    { opening: '<!', closing: '>' },
  ].map(kind => ({ ...kind, next: searcher(html, kind.closing) }))

  return at => {
    if (html[at + 1] !== '!') return undefined
    for (const { opening, closing, next } of kinds) {
      const end = html.startsWith(opening, at) ? next(at + opening.length) : -1
      if (end >= 0) return end + closing.length
    }
    return undefined
  }
}

/** Like `indexOf`, for places that only grow: what was searched once isn't searched again. */
function searcher(text: string, wanted: string): (from: number) => number {
  let found: number | undefined
  return from => {
    if (found === undefined || (found >= 0 && found < from)) found = text.indexOf(wanted, from)
    return found
  }
}
