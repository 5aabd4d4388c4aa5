import { defaultRedactor, numberIn, textIn } from '@velmora/ground'
import { found } from '../../found.ts'
import { safeFetch } from './safeFetch.ts'
import { parseBing, parseDuckDuckGo, type WebSearchResult } from './searchResults.ts'
import { type WebAccess, webTool } from './webTool.ts'

const DEFAULT_LIMIT = 8
const MAX_LIMIT = 20

export const webSearch = webTool({
  name: 'web_search',
  title: 'Search the web',
  description:
    'Search the web. Returns a numbered list of results (title, address, snippet). Then read the most promising ones with web_read. Prefer this over the browser for research.',
  required: 'query',
  properties: {
    query: { type: 'string', minLength: 1, maxLength: 300 },
    limit: { type: 'integer', minimum: 1, maximum: MAX_LIMIT },
  },
  action: input => ({
    summary: `Search the web for "${defaultRedactor.beginningOf(textIn(input, 'query'), 120)}"`,
    targets: [],
  }),

  async run(input, { signal }, web) {
    const query = textIn(input, 'query').trim().toWellFormed()
    const limit = Math.min(Math.max(numberIn(input, 'limit') ?? DEFAULT_LIMIT, 1), MAX_LIMIT)
    const first = await searchDuckDuckGo(query, web, signal).catch(() => [])
    const all = first.length ? first : await searchBing(query, web, signal)
    if (!all.length) return { ...found(`No results for "${query}".`), untrusted: false }
    const results = all.slice(0, limit)
    const text = [`Results for "${query}":`, ...results.map(describe)].join('\n')
    return found(text, { results })
  },
})

async function searchDuckDuckGo(
  query: string,
  web: WebAccess,
  signal: AbortSignal,
): Promise<WebSearchResult[]> {
  const { text } = await safeFetch('https://html.duckduckgo.com/html/', {
    ...web,
    signal,
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ q: query, kl: 'wt-wt' }).toString(),
  })
  return parseDuckDuckGo(text)
}

async function searchBing(query: string, web: WebAccess, signal: AbortSignal): Promise<WebSearchResult[]> {
  const address = `https://www.bing.com/search?q=${encodeURIComponent(query)}&setlang=en`
  return parseBing((await safeFetch(address, { ...web, signal })).text)
}

function describe({ title, url, snippet }: WebSearchResult, index: number): string {
  return [`${index + 1}. ${title || url}`, url, ...(snippet ? [snippet] : [])].join('\n   ')
}
