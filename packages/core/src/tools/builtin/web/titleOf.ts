import { type HtmlNode, TEXT } from './html/HtmlNode.ts'

export const HEADINGS: ReadonlySet<string> = new Set(['h1', 'h2', 'h3', 'h4', 'h5', 'h6'])

/** No more of an element is read than a title takes: pages may have millions of parts. */
const MAX_PARTS = 40
const MAX_TEXT = 200

/** The heading that an element begins with, or an empty text. */
export function titleOf({ page, position, end }: HtmlNode): string {
  const { html, kinds, kindList, begins, ends } = page
  const last = Math.min(end, position + MAX_PARTS)
  let title = ''
  let titleEnd = 0
  for (let part = position + 1; part < last && (!titleEnd || part < titleEnd); part++) {
    const kind = kinds[part] ?? TEXT
    const begin = begins[part] ?? 0
    const text = kind === TEXT ? html.slice(begin, Math.min(ends[part] ?? 0, begin + MAX_TEXT)).trim() : ''
    if (titleEnd) title += ` ${text}`
    else if (text) break
    else if (HEADINGS.has(kindList[kind]?.tag ?? '')) titleEnd = ends[part] ?? 0
  }
  return title.trim()
}
