import { numberIn, textIn } from '@velmora/ground'
import { found } from '../../found.ts'
import { pageLinks } from './pageLinks.ts'
import { fetchPage, pageAction, URL_SCHEMA, webTool } from './webTool.ts'

const DEFAULT_LIMIT = 100

export const webLinks = webTool({
  name: 'web_links',
  title: 'List links on a page',
  description:
    'List the links on a web page (absolute addresses with their text), optionally only those whose text or address contains "match".',
  required: 'url',
  properties: {
    url: URL_SCHEMA,
    match: { type: 'string', maxLength: 200 },
    limit: { type: 'integer', minimum: 1, maximum: 300 },
  },
  action: input => pageAction('List the links on', input),

  async run(input, ctx, web) {
    const { text, url } = await fetchPage(input, ctx, web)
    const match = textIn(input, 'match').toLowerCase()
    const links = pageLinks(text, url).filter(link =>
      `${link.text}\n${link.href}`.toLowerCase().includes(match),
    )
    const shown = links.slice(0, numberIn(input, 'limit') ?? DEFAULT_LIMIT)
    const count = shown.length < links.length ? ` (first ${shown.length} of ${links.length})` : ''
    const lines = shown.map(link => `- [${link.text || '(no text)'}](${link.href})`)
    return found(`Links on ${url}${count}:\n${lines.join('\n') || 'No links found.'}`)
  },
})
