import { defaultRedactor, numberIn, textIn } from '@velmora/ground'
import { found } from '../../found.ts'
import { AdvisedError } from '../../problem.ts'
import { type FetchedPage, safeFetch } from './safeFetch.ts'
import { isHumanCheck, parseBing, parseDuckDuckGo, type WebSearchResult } from './searchResults.ts'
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
    summary: `Search the web for "${defaultRedactor.beginningOf(textIn(input, 'query').replace(/\s+/g, ' '), 120, '…')}"`,
    targets: [],
  }),
  sends: input => ({ to: 'DuckDuckGo or Bing', text: textIn(input, 'query'), by: 'search' }),

  async run(input, { signal }, web) {
    const query = textIn(input, 'query').trim().toWellFormed()
    const limit = Math.min(Math.max(numberIn(input, 'limit') ?? DEFAULT_LIMIT, 1), MAX_LIMIT)
    const first = await searchDuckDuckGo(query, web, signal).catch(() => NOTHING)
    const last = first.results.length ? first : await searchBing(query, web, signal)
    const all = last.results
    if (!all.length && (first.isRefused || last.isRefused))
      throw new AdvisedError(REFUSED, 'Search with the browser instead.')
    if (!all.length) return { ...found(`No results for "${query}".`), untrusted: false }
    const results = all.slice(0, limit)
    const text = [`Results for "${query}":`, ...results.map(describe)].join('\n')
    return found(text, { results })
  },
})

const REFUSED = 'The web search refused an automated request, so nothing is known about the results.'

interface Answer {
  readonly results: readonly WebSearchResult[]
  /** There are no results because the service doesn't answer programs, not because nothing was found. */
  readonly isRefused: boolean
}

const NOTHING: Answer = { results: [], isRefused: false }

async function searchDuckDuckGo(query: string, web: WebAccess, signal: AbortSignal): Promise<Answer> {
  const page = await safeFetch('https://html.duckduckgo.com/html/', {
    ...web,
    signal,
    method: 'POST',
    headers: { 'content-type': 'application/x-www-form-urlencoded' },
    body: new URLSearchParams({ q: query, kl: 'wt-wt' }).toString(),
  })
  return answerOf(page, parseDuckDuckGo)
}

async function searchBing(query: string, web: WebAccess, signal: AbortSignal): Promise<Answer> {
  const address = `https://www.bing.com/search?q=${encodeURIComponent(query)}&setlang=en`
  return answerOf(await safeFetch(address, { ...web, signal }), parseBing)
}

function answerOf({ status, text }: FetchedPage, parse: (html: string) => WebSearchResult[]): Answer {
  const results = parse(text)
  return { results, isRefused: !results.length && (status === 202 || status >= 400 || isHumanCheck(text)) }
}

function describe({ title, url, snippet }: WebSearchResult, index: number): string {
  return [`${index + 1}. ${title || url}`, url, ...(snippet ? [snippet] : [])].join('\n   ')
}
